import { type Box2, Matrix4, type Object3D, Vector3 } from 'three';
import type { DebrisItem } from '../../../engine/contracts/debris';
import {
  BuildingView,
  type DestructibleStructure,
  type DrawnTree,
  FarShadows,
  Foliage,
  ForestBatcher,
  type ForestOwner,
  type Frusta,
  type ShadeMap,
  SightGap,
} from '../../../engine/library';
import { UP } from '../../../math/axes';
import { surfaceFrame } from '../../planet-trajectory';
import type { GlobeSurface } from '../ground/globe-surface';
import { PLAY_SUN, sunOver } from './daylight';
import type { GlobeEnvironment } from './globe-environment';
import type { LandLook } from './land-look';

interface SceneryParts {
  scene: Object3D;
  surface: GlobeSurface;
  environment: Pick<GlobeEnvironment, 'look' | 'orbit' | 'horizon' | 'quality'>;
  trees: readonly DrawnTree[];
  props: readonly ForestOwner[];
  /** Whatever `isBuilding` accepts, houses included. */
  buildings: readonly DestructibleStructure[];
  /** Crowns that lie about keep their leaves. */
  debris: { readonly items: readonly Pick<DebrisItem, 'm' | 'baseScale'>[] };
}

/** One frame, after the environment's own. */
interface SceneryView {
  camera: Object3D;
  /** The view from afar shows no small details. */
  overview: boolean;
  /** What no tree may hide from the camera. */
  subject?: Vector3;
  frusta?: Frusta;
  /** Takes a thing out of this frame. */
  hide(node: Object3D): void;
  /** Since the last frame, and of any steady clock; s. */
  dt: number;
  seconds: number;
}

/** No tree or prop reaches farther from its foot, m. */
const TALLEST_TREE = 24;
/** Small details are drawn up to here, m. */
const DETAIL_REACH = 150;

const up = new Vector3();

/** Draws what stands still on the globe as the flat map does: batched, with leaves and far shadows, down to the horizon. */
export class GlobeScenery {
  readonly forestView: ForestBatcher;
  readonly sourcePropView: ForestBatcher;
  readonly foliage: Foliage;
  private readonly buildingView: BuildingView;
  private readonly sightGap: SightGap;
  private readonly farShadows: FarShadows;

  /** Once everything stands in its place. Trees and props have to be told of their batcher by their owner. */
  constructor(private readonly parts: SceneryParts) {
    const { scene, surface, environment, trees, props, buildings, debris } = parts;
    const { look, horizon, quality } = environment;
    for (const { g } of [...trees, ...buildings]) g.updateWorldMatrix(true, true);
    const onMap = new Matrix4();
    for (const building of buildings) look.built.add(building, (frame) => look.space.frameOnMap(frame, onMap));
    look.sowFields(buildings.filter(({ kind }) => kind === 'house').map(({ pos }) => pos));
    environment.orbit.lamps.buildings = buildings.filter(({ kind }) => kind !== 'chain-tree');

    const distance = (place: Vector3, eye: Vector3): number =>
      horizon.hides(place, 0, surface.center.distanceTo(place) + TALLEST_TREE)
        ? Number.POSITIVE_INFINITY
        : place.distanceTo(eye);
    this.foliage = new Foliage(scene, trees, debris, quality);
    this.foliage.coverChainTrees(buildings);
    this.forestView = new ForestBatcher(scene, trees, {
      distance,
      upAt: (place, out) => surface.upAt(place, out),
      lookOf: (form) => this.foliage.lookOf(form),
    });
    this.sightGap = new SightGap(trees, this.forestView);
    this.sourcePropView = new ForestBatcher(scene, props, { distance });
    // Houses have a coarse form of their own for the distance.
    this.buildingView = new BuildingView(
      scene,
      buildings.filter(({ kind }) => kind !== 'house'),
    );
    this.farShadows = new FarShadows(shadeOnGlobe(look, surface.center), [...trees, ...buildings]);
  }

  update({ camera, overview, subject, frusta, hide, dt, seconds }: SceneryView): void {
    const { surface, environment, buildings } = this.parts;
    const eye = camera.position;
    const near = overview ? 0 : DETAIL_REACH;
    environment.horizon.lookFrom(eye);
    this.sightGap.open(dt, eye, subject, surface.upAt(eye, up));
    this.forestView.update(eye, Number.POSITIVE_INFINITY, near, frusta);
    this.sourcePropView.update(eye, Number.POSITIVE_INFINITY, near, frusta);
    for (const { g, body } of buildings) if (environment.horizon.hides(body.position, body.boundingRadius)) hide(g);
    this.buildingView.update(eye, frusta);
    this.foliage.update(seconds);
    this.farShadows.update();
  }

  dispose(): void {
    this.forestView.dispose();
    this.sourcePropView.dispose();
  }
}

/** The shade map for things in the world's coordinates; each has the sun as it stands over its own place. */
function shadeOnGlobe({ shade, space }: LandLook, centre: Vector3): Pick<ShadeMap, 'cast' | 'clear'> {
  const onMap = new Matrix4();
  const ray = new Matrix4();
  const place = new Vector3();
  const toSun = new Vector3();
  const frame = surfaceFrame(UP);
  return {
    cast(solid: Matrix4, isRound: boolean, touched: Box2) {
      sunOver(surfaceFrame(place.setFromMatrixPosition(solid), undefined, centre, frame), PLAY_SUN, toSun);
      shade.moveSun(toSun.transformDirection(space.frameOnMap(ray.identity().setPosition(place), onMap)));
      shade.cast(space.frameOnMap(solid, onMap), isRound, touched);
    },
    clear: (texels) => shade.clear(texels),
  };
}
