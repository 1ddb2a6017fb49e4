import { type PerspectiveCamera, Vector3 } from 'three';
import { type Haze, type MatteLight, SightGap, setMatteLight, Undergrowth } from '../../../../engine/library';
import type { PlanetTopography } from '../../../planet-trajectory';
import type { CellRenderChunks } from '../../surface/chunks/render-chunks';
import { type SlimTree, SlimTrees } from '../../surface/chunks/slim-trees';
import type { CellPlanetNature } from '../../surface/land/nature';
import type { CellPlanetPumps } from '../currents/cell-planet-pumps';
import type { LivingPlanet } from '../living-planet';
import { Firmament } from './firmament';
import type { LivingGround } from './ground-finish';
import type { CellPanorama } from './panorama';
import type { PlanetCameras } from './planet-cameras';
import { PlanetFlora } from './undergrowth/planet-flora';

interface DressParts extends LivingPlanet {
  readonly cameras: PlanetCameras;
  readonly sky: CellPanorama;
  readonly planetNature: CellPlanetNature | null;
  readonly renderChunks: CellRenderChunks;
  readonly pumps: CellPlanetPumps;
}

/** Nothing grows so near to the middle of a pump or a pore, m. */
const CLEARING = { pump: 9, pore: 5 };
/** For plants and stones: the ground's warm sun and cool shade, and air that shows within a stone's throw. */
const MATTE_LIGHT: MatteLight = { sun: [1.4, 1.33, 1.2], sky: [0.3, 0.4, 0.6] };
/** It begins so far beyond the point in view, however far the camera is from that. */
const HAZE: Haze = { colour: [0.36, 0.62, 0.8], strength: 0.16, start: 20, depth: 90 };

const toSun = new Vector3();
const up = new Vector3();

/** What the compact planet wears for the eye alone: sky, undergrowth, dappled light, and a gap in the trees. */
export class DaylightDress {
  private readonly firmament: Firmament;
  private readonly undergrowth: Undergrowth;
  private readonly slimTrees: SlimTrees;
  private readonly sightGap: SightGap<SlimTree>;
  private readonly haze = { ...HAZE };

  constructor(
    private readonly parts: DressParts,
    topography: PlanetTopography,
    private readonly finish: LivingGround,
  ) {
    const { ctx, scene, physics, locations, sky, ground, pumps, ecology, planetNature, renderChunks, cameras } = parts;
    this.firmament = new Firmament(scene, physics.radius, sky.texture, ctx.skyTexture);
    const flora = new PlanetFlora(physics.radius, topography, finish.live, {
      isKeptClear: (point) =>
        pumps.entities.some(({ pos }) => pos.distanceTo(point) < CLEARING.pump) ||
        ecology.rings.some(({ g }) => g.position.distanceTo(point) < CLEARING.pore),
      isLiquid: (point) => locations.surface(point).liquid,
    });
    this.undergrowth = new Undergrowth(flora, finish.live.groundTime);
    scene.add(this.undergrowth.root);
    this.slimTrees = new SlimTrees(planetNature?.entries ?? [], renderChunks);
    this.sightGap = new SightGap(this.slimTrees.trees, this.slimTrees);
    for (const { g } of this.slimTrees.trees) cameras.noObstacles.add(g.id);
    ground.shadeUnder(this.slimTrees.trees.map(({ g }) => g.position));
    setMatteLight(scene, { ...MATTE_LIGHT, haze: this.haze });
  }

  /** Once a frame, when camera, sun and sectors have their places. */
  update(camera: PerspectiveCamera, focus: Vector3): void {
    const { position: eye } = camera;
    const { ctx, clock, cameras, drawer, lightRig, physics } = this.parts;
    const { firmament, undergrowth, finish } = this;
    const { alive, t } = ctx.player;
    const tank = t.g.position;
    const isFromOrbit = cameras.atlas.active;
    finish.live.groundTime.value = clock.time;
    finish.live.groundTank.value.copy(alive ? tank : physics.center);
    this.haze.start = eye.distanceTo(focus) + HAZE.start;
    const isBehindTank = !cameras.isOverview && !cameras.isSighting;
    this.sightGap.open(ctx.frameDelta(), eye, isBehindTank ? tank : undefined, physics.upAt(eye, up));
    if (isFromOrbit) {
      drawer.hide(firmament.root);
      drawer.hide(undergrowth.root);
      return;
    }
    firmament.update(
      camera,
      toSun.subVectors(lightRig.sun.position, lightRig.sun.target.position).normalize(),
      clock.time,
    );
    undergrowth.update(focus, ctx.quality(), camera);
  }
}
