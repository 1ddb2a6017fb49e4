import type { Object3D, PerspectiveCamera } from 'three';
import { QualityPresets } from '../../../catalogues/quality-levels';
import type { SceneRenderer } from '../../../engine/contracts/engine-host';
import type { GameEntity } from '../../../engine/contracts/game-entity';
import { isLaserShining, type NuclearLaser, showTrackLinks } from '../../../engine/library';
import { showDetailsWithin } from '../../../models/details/detail-nodes';
import type { GlobeHost, GlobePopulation } from '../world/collaborators';
import type { GlobeCameras } from './globe-cameras';

interface GlobeFrameParts extends Pick<GlobeHost, 'ctx' | 'scene' | 'environment' | 'drawer' | 'eye'> {
  cameras: GlobeCameras;
  content: GlobePopulation;
  /** The aiming line. */
  line: Object3D;
  laser: Pick<NuclearLaser, 'phase' | 'glow'>;
  updatePrediction(): void;
}

/** These have batchers, which know the horizon themselves. */
const BATCHED = new Set<string>(['tree', 'nature-prop']);
/** What travels fast and steadily enough to judder beside the tank. */
const TRAVELLERS = new Set<string>(['enemy', 'train', 'coupler', 'traffic', 'bomber', 'satan']);
/** Frames between two looks at all small details. */
const DETAIL_STRIDE = 12;

/** Draws one frame of the globe. */
export class GlobeFrame {
  /** Moves wind and waves, s. */
  private seconds = 0;
  private frames = 0;

  constructor(private readonly parts: GlobeFrameParts) {
    parts.drawer.movers.addEach((visit) => {
      for (const { kind, alive, g } of parts.content.entities) if (alive && g && TRAVELLERS.has(kind)) visit(g);
    });
  }

  draw(renderer: SceneRenderer, camera: PerspectiveCamera, lag: number): void {
    const { ctx, drawer } = this.parts;
    drawer.draw(renderer, camera, lag, () => this.prepare(camera, lag));
    ctx.renderAim();
  }

  private prepare(camera: PerspectiveCamera, lag: number): void {
    const { ctx, scene, environment, drawer, cameras, content, line, laser, updatePrediction } = this.parts;
    const { player } = ctx;
    const { g: tank } = player.t;
    const dt = ctx.paused() ? 0 : ctx.frameDelta();
    this.seconds += dt;
    const { seconds, hide } = this;
    cameras.place(camera, lag);
    this.parts.eye.copy(camera.position);
    const { isOverview: overview, atlas, director } = cameras;
    // The laser's charge would lie across the whole sight.
    if (cameras.isSighting) for (const node of [tank, laser.glow]) hide(node);
    showTrackLinks(player.t, ctx.tracks(), ctx.quality() > 0);
    const focus = director.inspection || director.following ? director.look : tank.position;
    environment.update({ camera, focus, lookedAt: director.look, tank, atlas: atlas.active, seconds });

    updatePrediction();
    line.visible = ctx.showArc() && player.alive && !atlas.active && !isLaserShining(laser);

    for (const entity of content.entities) {
      const node = entity.g ?? entity.m;
      if (node && this.isUnderHorizon(entity)) hide(node);
    }
    const subject = overview || cameras.isSighting ? undefined : cameras.chase.anchor;
    content.prepareView(camera, { overview, subject, frusta: drawer.frustaOf(camera), hide, dt, seconds });
    if (this.frames++ % DETAIL_STRIDE === 0) {
      showDetailsWithin(scene, camera.position, QualityPresets[ctx.quality()].modelRange);
    }
  }

  private readonly hide = (node: Object3D): void => this.parts.drawer.hide(node);

  /** The camera's frustum takes in the far side of the planet too. */
  private isUnderHorizon({ kind, pos, radius, body }: GameEntity): boolean {
    if (BATCHED.has(kind)) return false;
    return this.parts.environment.horizon.hides(pos, Math.max(radius, body?.boundingRadius ?? 0));
  }
}
