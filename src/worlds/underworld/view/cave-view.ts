import { Mesh, type PerspectiveCamera, Sphere } from 'three';
import { AmmoTable } from '../../../catalogues/ammunition';
import { QualityPresets } from '../../../catalogues/quality-levels';
import type { SceneRenderer } from '../../../engine/contracts/engine-host';
import type { UnderworldContext } from '../../../engine/contracts/world-context';
import { type DestructibleStructure, type Frusta, type SceneDrawer, sampleCube } from '../../../engine/library';
import { areCloserThan } from '../../../math/vectors';
import type { TankCamera } from '../../heightfield-kit';
import { rockChip } from '../blasts/craters';
import type { CaveCreature, CaveScenery } from '../cave-life';
import type { Cavern } from '../cavern/cavern';
import type { SpiderShadows } from '../creatures/spider-shadows';
import { spitFlame } from '../creatures/spit-flame';
import type { FloorView } from '../floor/floor-view';
import type { CoolantView } from '../foundry/coolant-view';
import type { CaveLamp } from '../industry/mine-site';
import type { CaveRockView } from '../rock/cave-rock-view';
import type { CaveEffects } from './cave-effects';
import type { CaveLights } from './cave-lights';

interface CaveViewParts {
  ctx: Pick<UnderworldContext, 'player' | 'supplies' | 'roundSkin' | 'quality' | 'renderAim' | 'guideRender'>;
  time: { readonly clock: number };
  drawer: SceneDrawer;
  tankCamera: TankCamera;
  lights: CaveLights;
  lamps: readonly CaveLamp[];
  effects: Pick<CaveEffects, 'eye'>;
  floorView: FloorView;
  rockView: CaveRockView;
  landmarks: Pick<Cavern, 'update'>;
  coolant: CoolantView;
  structures: readonly DestructibleStructure[];
  scenery: readonly CaveScenery[];
  creatures: readonly CaveCreature[];
  spiderShadows: Pick<SpiderShadows, 'update'>;
}

/** How far things are drawn, by quality level, m: crystal veins, other structures, and the trim of both. */
const VEIN_RANGE = [150, 230, 320] as const;
const STRUCTURE_RANGE = [300, 440, 620] as const;
const TRIM_RANGE = [190, 260, 340] as const;

/** And creatures, m: those of the far galleries are behind rock anyway. */
const CREATURE_RANGE = [220, 320, 440] as const;

const bounds = new Sphere();

/** One frame of the underworld. */
export class CaveView {
  constructor(private readonly parts: CaveViewParts) {}

  render(renderer: SceneRenderer, camera: PerspectiveCamera, lag: number): void {
    const { ctx, drawer } = this.parts;
    drawer.draw(renderer, camera, lag, () => this.prepare(camera, lag));
    ctx.guideRender(camera);
  }

  warmup(renderer: SceneRenderer, camera: PerspectiveCamera): Promise<void> {
    const { ctx, drawer, floorView, lights, scenery } = this.parts;
    const rounds = Object.keys(AmmoTable).map((id) => ctx.supplies.roundModels.buildRoundModel(id, ctx.roundSkin));
    // Both choose their shaders by the quality level.
    lights.fitQuality(ctx.quality());
    floorView.tiles.update(camera.position, ctx.quality());
    return drawer.warmup(renderer, camera, [
      ...rounds,
      rockChip(0),
      spitFlame(),
      sampleCube(),
      ...this.looseParts(),
      ...scenery.flatMap((piece) => piece.samples?.() ?? []),
    ]);
  }

  /** Parts are drawn in batches until they break off: one of each kind of paint, as it is drawn by itself. */
  private looseParts(): Mesh[] {
    const kinds = new Map<string, Mesh>();
    for (const { parts } of this.parts.structures) {
      for (const { m } of parts.values()) {
        for (const paint of [m.material].flat()) {
          kinds.set([paint.type, paint.side, paint.vertexColors, paint.customProgramCacheKey()].join(), m);
        }
      }
    }
    return [...kinds.values()].map(({ geometry, material }) => new Mesh(geometry, material));
  }

  private prepare(camera: PerspectiveCamera, lag: number): void {
    const { ctx, drawer, time, tankCamera, lights, lamps, effects, floorView, rockView, coolant, scenery } = this.parts;
    const { player } = ctx;
    const quality = ctx.quality();
    const clock = time.clock - lag;
    tankCamera.place(camera, lag);
    effects.eye.copy(camera.position);
    lights.fitQuality(quality);
    lights.follow(player, lamps);
    floorView.update(camera.position, quality, clock, player.t.g.position, player.yaw);
    const frusta = drawer.frustaOf(camera);
    rockView.update(camera, quality, frusta.shadow);
    this.parts.landmarks.update(clock);
    coolant.update(clock);
    for (const piece of scenery) piece.render?.(camera, quality, clock, frusta.view);
    this.cullStructures(camera);
    this.cullCreatures(camera, frusta);
    this.parts.spiderShadows.update();
    ctx.renderAim();
  }

  /** The renderer can't: the bounds of a skinned mesh move with its animation. */
  private cullCreatures(camera: PerspectiveCamera, { view, shadow }: Frusta): void {
    const { ctx, drawer, creatures } = this.parts;
    const range = CREATURE_RANGE[ctx.quality()];
    for (const { g, pos, radius, contactRadius = radius } of creatures) {
      bounds.set(pos, contactRadius);
      const isNear = areCloserThan(pos, camera.position, range);
      if (g && !(isNear && (view.intersectsSphere(bounds) || shadow.intersectsSphere(bounds)))) drawer.hide(g);
    }
  }

  private cullStructures(camera: PerspectiveCamera): void {
    const { ctx, drawer, structures } = this.parts;
    const quality = ctx.quality();
    for (const structure of structures) {
      if (!structure.alive) continue;
      const away = camera.position.distanceTo(structure.pos) - structure.radius;
      if (away >= (structure.kind === 'cave-crystal' ? VEIN_RANGE : STRUCTURE_RANGE)[quality]) drawer.hide(structure.g);
      else {
        structure.setDetail(away < TRIM_RANGE[quality]);
        structure.details?.showDownTo(QualityPresets[quality].finest * away);
      }
    }
  }
}
