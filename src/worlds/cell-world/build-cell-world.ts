import { Scene } from 'three';
import type { PlayerRecord } from '../../engine/contracts/player-record';
import type { CellWorldContext } from '../../engine/contracts/world-context';
import {
  type BurstCloud,
  type ChaseRig,
  CombatEffects,
  createWorldLaser,
  SceneDrawer,
  TankDriver,
  TankWreck,
  TerrainPhysics,
} from '../../engine/library';
import { clamp } from '../../math/scalars';
import { createCellLighting } from '../cell-creatures/bodies/lighting';
import {
  EventRing,
  Flashes,
  type FlashLook,
  Fragments,
  fieldFires,
  heightfieldGun,
  type RoundRules,
  Rounds,
  TankCamera,
} from '../heightfield-kit';
import { Blasts } from './blasts';
import { Droplets } from './droplets';
import { CellEnemy } from './enemies/cell-enemy';
import { CellEnemyManager } from './enemies/enemy-manager';
import { Fold, START_YAW } from './fold';
import { EnemyDnaTarget } from './foreign-cell/enemy-dna-target';
import { MembraneTarget } from './foreign-cell/membrane-target';
import { CellHud } from './hud/cell-hud';
import { MissionReport } from './hud/mission-report';
import { cellLayout, GRID, membraneGround } from './layout';
import { OwnDna } from './own-dna';
import { CellProgress } from './progress';
import type { CellSite } from './site';
import { Targets } from './targets';
import { CellWorldView } from './view/cell-world-view';

const ROUNDS: RoundRules = {
  idPrefix: 'cell-shot-',
  most: 48,
  lifetime: 12,
  isOutside: ({ x, y, z }) => Math.abs(x) > 145 || Math.abs(z) > 145 || y < -25,
  countsEveryContact: true,
  isPierced: () => true,
  explodesWhenSpent: false,
  ridesOnTargets: false,
  fuseHitsDirectly: true,
  clearance: { pierced: 0.08, ricochet: 0.08, opening: 0 },
  // An enemy reports a hit itself, when it applies it.
  isReported: (target) => !(target instanceof CellEnemy),
  nameOf: (target) => (target instanceof CellEnemy ? target.id : target.kind),
};
const MOST_IN_FLIGHT = 42;
const MOST_FIRES = 6;
const CAMERA: ChaseRig = {
  distances: [23],
  rise: 11.3,
  turret: 3.3,
  gaze: 40,
  clearance: 2.5,
  sightClearance: 0.4,
};
const FLASHES: FlashLook = {
  most: 14,
  seconds: 0.5,
  colour: 0xffe2bd,
  opacity: 0.75,
  radiusPerSize: 0.12,
  leastRadius: 0.25,
};
/** There is no soil here: a burst leaves a pale mist that soon dissolves. */
const MIST: BurstCloud = { thrown: 0x7fd6c6, lit: 0xf3e3b8, rising: 0x8fd8d2, rolling: 0x6cc2b8, lasting: 0.28 };
const SHOT_EVENTS: ReadonlySet<string> = new Set(['launch', 'contact', 'membrane-hit', 'dna-hit']);
/** m from the centre, beyond which pieces are dropped; and round the fold, within which bodies are kept. */
const DEBRIS_REACH = 140;
const STREAMED_RADIUS = 135;

/** How the aim steadies, per second, while the tank is slower than `speed` m/s, and how it loosens above. */
const SETTLE = { speed: 1, gain: 0.9, loss: 1.5 };

function settleAim(player: PlayerRecord, dt: number): void {
  player.settle = clamp(player.settle + dt * (Math.abs(player.sp) > SETTLE.speed ? -SETTLE.loss : SETTLE.gain), 0, 1);
}

/** Ground, physics, effects and scenery. */
function buildSite(ctx: CellWorldContext) {
  const { heights, height } = membraneGround();
  const layout = cellLayout(ctx.seed, height);
  const progress = new CellProgress();
  const scene = new Scene();
  scene.name = 'cell-membrane';
  const physics = new TerrainPhysics(heights, GRID.segments, GRID.half, GRID.cell, GRID.depthSegments, GRID.halfZ);
  const driver = new TankDriver(ctx, physics, layout.fold, { yaw: START_YAW, settleAim });
  const fragments = new Fragments({
    scene,
    physics,
    ground: height,
    inside: ({ x, z }) => Math.abs(x) < DEBRIS_REACH && Math.abs(z) < DEBRIS_REACH,
    touch: true,
  });
  const effects = new CombatEffects(scene, { cloud: MIST });
  const flashes = new Flashes(scene, FLASHES);
  const droplets = new Droplets(scene);
  const events = new EventRing(progress, 64);
  const shotEvents = new EventRing(progress, 40);
  const { sun } = createCellLighting(scene);
  const drawer = new SceneDrawer({ scene, player: ctx.player, physics, tankPaint: ctx.supplies.tankPaint, sun });
  // The laser's.
  const lampsToCome = ctx.quality() > 0 ? 1 : 0;
  const sendShaders = () => ctx.supplies.sendShaders(drawer, lampsToCome);
  const view = new CellWorldView({ ctx, scene, height, layout }, progress, sendShaders);
  const site: CellSite = {
    ctx,
    layout,
    height,
    progress,
    scene,
    physics,
    fragments,
    view,
    event(event) {
      events.add(event);
      if (SHOT_EVENTS.has(event.type)) shotEvents.add(event);
    },
    burst(point, size) {
      flashes.burst(point, size);
      droplets.splash(point, size);
    },
    damage: (amount, reason, hit = { source: 'environment' }) =>
      amount > 0 && ctx.player.alive ? ctx.damage(amount, reason, hit) : undefined,
  };
  return { ...site, heights, driver, drawer, effects, flashes, droplets, events, shotEvents };
}

/** Puts the world together; the scenery comes first, because the two targets are parts of it. */
export function buildCellWorld(ctx: CellWorldContext, isActive: () => boolean) {
  const site = buildSite(ctx);
  const { layout, height, progress, scene, physics, fragments, drawer, view, effects, event } = site;
  const { player } = ctx;
  const shellEntity = new MembraneTarget(site);
  const coreEntity = new EnemyDnaTarget(site);
  const ownDna = new OwnDna(site);
  const enemies = new CellEnemyManager({ ...site, damageOwnDna: (amount, source) => ownDna.damage(amount, source) });
  const targets = new Targets([...enemies.entities, shellEntity, coreEntity], height);

  const { explode, burn } = new Blasts({ ...site, shellEntity, coreEntity });
  const fires = fieldFires({ time: progress, effects, most: MOST_FIRES, burn });
  const rounds = new Rounds({ ...site, time: progress, fires, explode, contact: targets.contact }, ROUNDS);
  const gun = heightfieldGun({ ...site, rounds, mostInFlight: MOST_IN_FLIGHT });
  const laser = createWorldLaser({
    scene,
    ctx,
    player,
    height,
    explode,
    event,
    targets: targets.list,
    shotCamera: rounds.camera,
    get active() {
      return isActive();
    },
    get clock() {
      return progress.clock;
    },
  });
  const wreck = new TankWreck({ ctx, laser, physics, detach: fragments.detach });

  for (const { g, behaviour } of enemies.entities) if (behaviour.hunts) drawer.movers.add(g);
  for (const { signal } of view.pores) drawer.movers.add(signal);
  drawer.movers.addEach((visit) => {
    for (const { m, v, slp } of fragments.items) if (!slp) visit(m, v);
  });
  drawer.addPosable(site.droplets);
  const tankCamera = new TankCamera({ ctx, physics, drawer, rounds, ground: height }, CAMERA);

  const fold = new Fold({ ...site, tankCamera });
  const hud = new CellHud(site, fold);
  const mission = new MissionReport({ ...site, fold, shellEntity, coreEntity });
  view.update();
  scene.updateMatrixWorld();
  physics.regions.enable([layout.fold], { radius: STREAMED_RADIUS });

  const feedback = { player, scene, combatFx: effects, explode };
  const weapons = { explode, fires, rounds, gun, laser, wreck, feedback };
  const targeted = { shellEntity, coreEntity, ownDna, enemies, targets };
  return { ...site, ...weapons, ...targeted, tankCamera, fold, hud, mission };
}

export type CellWorldParts = ReturnType<typeof buildCellWorld>;
