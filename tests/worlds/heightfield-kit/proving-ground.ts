import { Scene, Vector3 } from 'three';
import type { AmmoId } from '../../../src/catalogues/ids';
import { roundSpec } from '../../../src/catalogues/round-spec';
import type { ContactHit, GameEntity } from '../../../src/engine/contracts/game-entity';
import type { HeightfieldWorldContext } from '../../../src/engine/contracts/world-context';
import {
  CombatEffects,
  SceneDrawer,
  STANDSTILL,
  shotContact,
  TankDriver,
  TerrainPhysics,
} from '../../../src/engine/library';
import { worldLoaders } from '../../../src/engine/runtime/layers/world-loaders';
import { startGame } from '../../../src/engine/runtime/start/start-engine';
import {
  EventRing,
  fieldFires,
  heightfieldGun,
  type RoundRules,
  Rounds,
  TankCamera,
} from '../../../src/worlds/heightfield-kit';
import { fakeHost } from '../../play/fake-host';
import { loadForms } from '../../play/games/playable-game';

const STEP = 1 / 60;
/** Of what stands in the line of fire: a round takes some steps to come out of it, m. */
const THICKNESS = 2;
const SOIL = { depth: 0, stalled: 0 };
const level = () => 0;

const RULES: RoundRules = {
  idPrefix: 'shot-',
  most: 12,
  lifetime: 12,
  isOutside: ({ z }) => z > 200,
  countsEveryContact: false,
  isPierced: () => true,
  explodesWhenSpent: true,
  ridesOnTargets: false,
  fuseHitsDirectly: false,
  clearance: { pierced: 0.05, ricochet: 0.05, opening: 0 },
  isReported: () => true,
  nameOf: ({ kind }) => kind,
};

/** What a running game hands a world; the world itself never arrives. */
export async function worldContext(): Promise<HeightfieldWorldContext> {
  const host = { ...fakeHost(), forms: await loadForms() };
  return new Promise((resolve) => {
    const cell = (context: HeightfieldWorldContext) => new Promise<never>(() => resolve(context));
    const game = startGame(host, undefined, { ...worldLoaders, cell });
    host.page.press('startBtn');
    void game.travel.enterCellWorld();
  });
}

/** The kit put together on level ground, with the tank at the origin looking along +z. */
export function provingGround(context: HeightfieldWorldContext, rules: Partial<RoundRules> = {}) {
  const counts = { hits: 0, burns: 0 };
  const hands = { ammo: 'ap' as AmmoId, zoom: false, follow: false, frame: STEP, command: STANDSTILL };
  const ctx = {
    ...context,
    hit: () => void counts.hits++,
    zoom: () => hands.zoom,
    followEnabled: () => hands.follow,
    frameDelta: () => hands.frame,
    launch() {
      const round = roundSpec(hands.ammo);
      const direction = new Vector3(0, 0, 1);
      return { round, direction, origin: new Vector3(0, 4, 8), velocity: new Vector3(0, 0, round.velocity) };
    },
  };
  Object.assign(ctx.player, { reload: 0, heavy: 0, yaw: 0, ty: 0, doubleT: 0 });
  const time = { clock: 0 };
  const scene = new Scene();
  const physics = new TerrainPhysics(new Float32Array(41 * 41), 40, 200, 10);
  const driver = new TankDriver(ctx, physics, { x: 0, y: 0, z: 0 });
  const effects = new CombatEffects(scene);
  const fires = fieldFires({ time, effects, most: 2, burn: () => void counts.burns++ });
  const events = new EventRing(time, 32);
  const entities: GameEntity[] = [];
  const blasts: { id?: string; hit?: ContactHit['hit']; damage: number; time: number; steelBodies: number }[] = [];
  const rounds = new Rounds(
    {
      ctx,
      time,
      scene,
      physics,
      effects,
      fires,
      height: level,
      contact: (from, to, shot) => shotContact(from, to, shot, { height: level, entities }),
      explode: (_point, _radius, damage, hit, ammo) =>
        blasts.push({ id: ammo?.id, hit, damage, time: time.clock, steelBodies: physics.kinetics.size }),
      event: events.add,
    },
    { ...RULES, ...rules },
  );
  const gun = heightfieldGun({ ctx, physics, rounds, effects, mostInFlight: 8 });
  const drawer = new SceneDrawer({ scene, player: ctx.player, physics, tankPaint: ctx.supplies.tankPaint });
  const rig = {
    distances: [20, 10],
    rise: 10,
    turret: 3,
    gaze: 38,
    clearance: 2.5,
    sightClearance: 0.4,
  };
  const camera = new TankCamera({ ctx, physics, drawer, rounds, ground: level }, rig);
  driver.bringInto(scene);
  driver.syncTank();

  function run(seconds: number): void {
    for (let step = 0; step < seconds / STEP; step++) {
      time.clock += STEP;
      driver.tendTracks(STEP, SOIL.depth);
      driver.drive(hands.command, SOIL, level, STEP);
      physics.step(STEP);
      driver.syncTank();
      rounds.update(STEP);
      fires.update(STEP);
      driver.update(STEP);
    }
  }

  /** A wall across the line of fire that notes what it takes. */
  function target(z: number): GameEntity & { taken: number[] } {
    const taken: number[] = [];
    const entity: GameEntity & { taken: number[] } = {
      kind: 'structure',
      alive: true,
      pos: new Vector3(0, 3, z),
      radius: 6,
      hitR: 6,
      taken,
      hit: (damage) => taken.push(damage),
      segmentContact(from, to) {
        const faces = [z, z + THICKNESS].map((face) => (face - from.z) / (to.z - from.z));
        const fraction = Math.max(0, Math.min(...faces));
        return fraction <= 1 && Math.max(...faces) >= 0
          ? { fraction, point: from.clone().lerp(to, fraction) }
          : undefined;
      },
    };
    entities.push(entity);
    return entity;
  }

  const { player } = ctx;
  return {
    player,
    hands,
    counts,
    physics,
    driver,
    effects,
    rounds,
    gun,
    fires,
    events,
    blasts,
    drawer,
    camera,
    run,
    target,
  };
}
