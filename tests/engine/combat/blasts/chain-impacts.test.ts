import { Body, Box, ObjectCollisionMatrix, Sphere, Vec3, World } from 'cannon-es';
import { Mesh, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { type ChainImpactOptions, ChainImpacts } from '../../../../src/engine/combat/blasts/chain-impacts';
import { TrackCrusher } from '../../../../src/engine/combat/blasts/track-crusher';
import type { ChainInfo, GameEntity, HittablePart, PartImpact } from '../../../../src/engine/contracts/game-entity';

/** Weightless space with one wall that can be hit. */
function buildRange(options: ChainImpactOptions = {}) {
  const world = new World();
  const matrices = world as unknown as Record<string, unknown>;
  matrices.collisionMatrix = new ObjectCollisionMatrix();
  matrices.collisionMatrixPrevious = new ObjectCollisionMatrix();
  const ground = new Body({ mass: 0, shape: new Box(new Vec3(50, 1, 50)), position: new Vec3(0, -50, 0) });
  world.addBody(ground);
  const rewards: number[] = [];
  const chains = new ChainImpacts(
    { world, ground },
    { impact: () => 1, reward: (count) => rewards.push(count), ...options },
  );
  const step = (seconds: number): void => {
    for (let index = Math.round(seconds * 60); index > 0; index--) {
      world.step(1 / 60);
      chains.update(1 / 60);
    }
  };
  return {
    world,
    chains,
    rewards,
    step,
    wall(name: string, x = 0) {
      const body = new Body({ mass: 0, shape: new Box(new Vec3(0.5, 3, 3)), position: new Vec3(x, 0, 0) });
      body.gameEntity = { alive: true, pos: new Vector3(x, 0, 0), radius: 3, hitR: 3, kind: 'house', name };
      world.addBody(body);
    },
    /** A ball that flies into what stands at x. */
    throwAt(x: number, speed: number, mass = 200, chain?: ChainInfo): Body {
      const body = new Body({ mass, shape: new Sphere(0.5), position: new Vec3(x - 1.2, 0, 0), linearDamping: 0 });
      body.velocity.set(speed, 0, 0);
      world.addBody(body);
      chains.watch(body, chain);
      step(0.3);
      world.removeBody(body);
      return body;
    },
  };
}

test.each([
  { what: 'a heavy fragment', mass: 200, speed: 5, energy: 2500 },
  { what: 'a slow one', mass: 2000, speed: 2.7 },
  { what: 'a light one', mass: 20, speed: 30 },
  { what: 'one at the end of a long chain', mass: 200, speed: 5, depth: 5 },
])('$what of $mass kg at $speed m/s', ({ mass, speed, energy, depth = 0 }) => {
  const range = buildRange();
  range.wall('ДОМ');
  range.throwAt(0, speed, mass, { depth, source: 'ОБЛОМОК ВЗРЫВА', root: 9 });
  range.step(1 / 60);
  const event = {
    root: 9,
    source: 'ОБЛОМОК ВЗРЫВА',
    target: 'ДОМ',
    energy,
    damage: expect.closeTo((energy ?? 0) / 1800),
  };
  expect(range.chains.state()).toMatchObject({ events: energy ? [event] : [], queued: 0, watched: 0 });
});

test.each([
  { what: 'a log that comes flying', log: -12, tank: 0, hits: 1 },
  { what: 'one that it runs into', log: 0, tank: 12, hits: 0 },
])('the tank suffers from $what: $hits', ({ log, tank, hits }) => {
  const { world, chains } = buildRange();
  const [driven, lying] = [tank, log].map((speed, index) => {
    const body = new Body({ mass: 3000, shape: new Sphere(1), position: new Vec3(2.1 * index, 0, 0) });
    body.velocity.set(speed, 0, 0);
    world.addBody(body);
    return body;
  });
  const struck: unknown[] = [];
  const tankChains = new ChainImpacts(
    { world, ground: chains.physics.ground, tank: driven },
    { impact: ({ target }) => struck.push(target) },
  );
  tankChains.watch(lying);
  for (let step = 0; step < 10; step++) world.step(1 / 60);
  tankChains.update(1 / 60);
  expect(struck).toHaveLength(hits);
});

test('a chain pays for each further object, never twice for one, and spends itself', () => {
  const range = buildRange();
  for (const [index, name] of ['А', 'Б', 'В'].entries()) range.wall(name, index * 20);
  const chain = { root: range.chains.root(), depth: 0, source: 'ОБЛОМОК' };
  for (const x of [0, 0, 20, 40, 20]) range.throwAt(x, 20, 400, chain);
  expect(range.rewards).toEqual([2, 3]);
  for (let hit = 0; hit < 10; hit++) range.throwAt(0, 40, 400, chain);
  const { events, limited } = range.chains.state();
  expect(events.reduce((sum, { damage }) => sum + damage, 0)).toBeCloseTo(600);
  expect(limited).toBeGreaterThan(0);
});

test('one impact for each pair within 0.65 s, and none while the game stands still', () => {
  let isRunning = true;
  const range = buildRange({ enabled: () => isRunning });
  range.wall('ДОМ');
  const ball = range.throwAt(0, 10);
  const again = (): void => {
    ball.position.set(-1.2, 0, 0);
    ball.velocity.set(10, 0, 0);
    range.world.addBody(ball);
    range.chains.watch(ball);
    range.step(0.25);
    range.world.removeBody(ball);
  };
  again();
  expect(range.chains.log).toHaveLength(1);
  again();
  again();
  expect(range.chains.log).toHaveLength(2);
  isRunning = false;
  range.step(1);
  again();
  expect(range.chains.log).toHaveLength(2);
});

test('tracks crush at most four flimsy parts in a scan, and only under throttle', () => {
  const world = new World({ gravity: new Vec3(0, -9.81, 0) });
  const fence = new Body({ mass: 0 });
  const parts = new Map<number, HittablePart>();
  const blows: PartImpact[] = [];
  for (let id = 0; id < 6; id++) {
    const shape = new Box(new Vec3(0.4, 0.5, 0.1));
    fence.addShape(shape, new Vec3(id - 2.5, 0, 0));
    parts.set(id, { id, m: new Mesh(), hp: 20, shape });
  }
  const entity: GameEntity = {
    alive: true,
    pos: new Vector3(),
    radius: 4,
    hitR: 4,
    kind: 'fence',
    parts,
    impact(blow) {
      blows.push(blow);
      for (const [id, { shape }] of parts) if (shape === blow.shape) parts.delete(id);
      if (blows.length === 1) throw new Error('broken fence');
      return 1;
    },
  };
  fence.gameEntity = entity;
  const tank = new Body({ mass: 5500, shape: new Box(new Vec3(3, 0.5, 3)), position: new Vec3(0, 0.98, 0) });
  world.addBody(fence);
  world.addBody(tank);
  world.step(1 / 60);
  const errors: unknown[] = [];
  const crusher = new TrackCrusher({ world, tank }, { onError: (_error, struck) => errors.push(struck) });
  crusher.update(0.2, 0.1);
  expect(blows).toHaveLength(0);
  crusher.update(0.2, -1);
  expect(crusher.state()).toEqual({ broken: 4 });
  expect(blows[0]).toMatchObject({ damage: 8, energy: 18000, source: 'ГУСЕНИЦЫ' });
  expect(blows[0]?.direction).toMatchObject({ 1: -1 });
  expect(errors).toEqual([{ kind: 'fence', part: undefined }]);
  crusher.update(0.1, 1);
  expect(crusher.broken).toBe(4);
});
