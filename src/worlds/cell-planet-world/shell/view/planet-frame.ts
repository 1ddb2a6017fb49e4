import { type PerspectiveCamera, type Sphere, Vector3 } from 'three';
import { QualityPresets } from '../../../../catalogues/quality-levels';
import type { SceneRenderer } from '../../../../engine/contracts/engine-host';
import { type NuclearLaser, setShadows, showTrackLinks } from '../../../../engine/library';
import { UP } from '../../../../math/axes';
import { showDetailsWithin } from '../../../../models/details/detail-nodes';
import type { CellRenderChunks } from '../../surface/chunks/render-chunks';
import type { CellPlanetNature } from '../../surface/land/nature';
import type { CellCirculation } from '../currents/cell-circulation';
import type { PlanetGunnery } from '../gunnery/planet-gunnery';
import type { LivingPlanet } from '../living-planet';
import type { CellPlanetRaiders } from '../raiders/cell-planet-raiders';
import type { BeyondHorizon } from './beyond-horizon';
import type { DaylightDress } from './daylight-dress';
import type { CellPanorama } from './panorama';
import type { PlanetCameras } from './planet-cameras';

interface FrameParts extends LivingPlanet {
  readonly cameras: PlanetCameras;
  readonly sky: CellPanorama;
  readonly planetNature: CellPlanetNature | null;
  readonly renderChunks: CellRenderChunks;
  /** Only the compact planet has it. */
  readonly dress: DaylightDress | null;
  readonly beyondHorizon: BeyondHorizon;
  readonly circulation: CellCirculation;
  readonly gunnery: PlanetGunnery;
  readonly laser: NuclearLaser;
  readonly raiders: Pick<CellPlanetRaiders, 'entities'>;
}

/** Per metre. */
const FOG = { ground: 1.1e-4, atlas: 3.5e-5 };

/** Frames between two looks at the small parts of all tanks. */
const DETAIL_STRIDE = 12;

const up = new Vector3();

/** Draws one frame of the planet. */
export class PlanetFrame {
  private frames = 0;

  constructor(private readonly parts: FrameParts) {}

  draw(renderer: SceneRenderer, camera: PerspectiveCamera, lag: number): void {
    const { ctx, drawer } = this.parts;
    drawer.draw(renderer, camera, lag, () => this.prepare(camera, lag));
    ctx.renderAim();
  }

  private prepare(camera: PerspectiveCamera, lag: number): void {
    const { ctx, drawer, cameras, ground, globalArt, laser } = this.parts;
    const { player } = ctx;
    cameras.place(camera, lag);
    // For this frame only: shells pass through a hidden tank. The laser's charge would lie across the whole sight.
    if (cameras.isSighting) for (const node of [player.t.g, laser.glow]) drawer.hide(node);
    if (this.frames++ % DETAIL_STRIDE === 0) this.showDetails(camera);
    showTrackLinks(player.t, ctx.tracks(), ctx.quality() > 0);
    globalArt.setQuality(ctx.quality());
    this.parts.mist.fx.quality = ctx.quality();
    ground.follow(cameras.chase.frame);
    const focus = cameras.isOverview ? cameras.director.look : player.t.g.position;
    this.light(camera, focus);
    this.showLand(camera, lag);
    this.parts.dress?.update(camera, focus);
    this.showShots(camera, lag);
  }

  private showDetails({ position }: PerspectiveCamera): void {
    const { ctx, scene, raiders } = this.parts;
    showDetailsWithin(scene, position, QualityPresets[ctx.quality()].modelRange);
    for (const { t } of raiders.entities) t.syncTracks();
  }

  private light(camera: PerspectiveCamera, focus: Vector3): void {
    const { ctx, physics, cameras, lightRig, sky } = this.parts;
    const atlas = cameras.atlas.active;
    if (atlas || focus.lengthSq() === 0) lightRig.update(physics.center, UP);
    else lightRig.update(focus, physics.upAt(focus, up));
    setShadows(lightRig.sun, ctx.quality() > 0, atlas);
    sky.apply({ atlas, up: physics.upAt(camera.position, up) });
    this.parts.fog.density = atlas ? FOG.atlas : FOG.ground;
  }

  private showLand(camera: PerspectiveCamera, lag: number): void {
    const { cameras, ground, beyondHorizon, landscape, planetNature, renderChunks, drawer, circulation } = this.parts;
    landscape.setOverview(cameras.isOverview);
    planetNature?.update();
    renderChunks.update(camera);
    const isBehindPlanet = (ball: Sphere): boolean => renderChunks.occluded(ball, camera);
    ground.show(camera, isBehindPlanet);
    beyondHorizon.hide((node) => drawer.hide(node), isBehindPlanet);
    const { view } = drawer.frustaOf(camera);
    circulation.pose(lag, (bounds) => view.intersectsSphere(bounds) && !isBehindPlanet(bounds));
  }

  private showShots(camera: PerspectiveCamera, lag: number): void {
    const { ctx, clock, cameras, gunnery, laser } = this.parts;
    const showsArcs = ctx.showArc();
    const isFromOrbit = cameras.atlas.active;
    const isFollowing = cameras.director.following;
    gunnery.updatePrediction();
    gunnery.preview.line.visible =
      showsArcs && ctx.player.alive && !isFollowing && !isFromOrbit && laser.phase !== 'charging';
    const view = { eye: camera.position, clock: clock.time, lag, showsArcs, isFromOrbit, isFollowing };
    for (const shot of gunnery.shots.list) shot.look.present(shot, view);
  }
}
