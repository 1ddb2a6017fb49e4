import { Mesh, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { ChickenCoop } from '../../../src/engine/structures/flock/chicken-coop';
import { Torpedo } from '../../../src/engine/structures/set-pieces/submarine/torpedo';
import { PhysicsYard } from '../../../src/engine/structures/set-pieces/yard/physics-yard';
import { RoadVehicle } from '../../../src/engine/structures/vehicles/road-vehicle';
import { mischiefYard, riverLand } from './set-pieces/mischief-yard';
import { structureYard } from './structure-yard';
import { road } from './vehicles/road';

interface Target {
  hp: number;
  readonly alive: boolean;
  readonly pos: Vector3;
  blast(centre: Vector3, radius: number, damage: number): void;
}

const RADIUS = 10;

function range() {
  const { arcade } = mischiefYard({ ground: riverLand(8), site: { x: 0, y: 5, z: 0, yaw: 0 } });
  arcade.spawnSubmarine();
  const { train, slide, sub } = arcade;
  const { context } = structureYard();
  const yard = new PhysicsYard({ ...context, position: new Vector3(), ground: () => 0, recycle() {} });
  const targets = {
    locomotive: train!.cars[0]!,
    wagon: train!.cars[1]!,
    coupler: train!.couplers[0]!,
    'support of a rockslide': slide!.support,
    submarine: sub!,
    'hatch of a submarine': sub!.launcher,
    torpedo: new Torpedo(arcade, new Vector3(0, 0, 60), new Vector3(0, 0, 20)),
    'support of the yard': yard.posts[0]!,
    crate: yard.stack[0]!,
    car: new RoadVehicle(road().traffic, 30, -40, false, 'car'),
  } satisfies Record<string, Target>;
  return { train, slide, sub, context, yard, targets };
}

const { train, slide, sub, context, yard, targets } = range();

test('each withstands as many blasts as it always has', () => {
  const names = Object.keys(targets) as (keyof typeof targets)[];
  const blasts = names.map((name) => {
    const target: Target = range().targets[name];
    let count = 0;
    for (; target.alive && count < 99; count++) target.blast(target.pos.clone(), RADIUS, 15);
    return [name, count];
  });
  expect(Object.fromEntries(blasts)).toEqual({
    ...{ locomotive: 12, wagon: 8, coupler: 2, car: 3 },
    ...{ submarine: 8, 'hatch of a submarine': 5, torpedo: 2 },
    ...{ 'support of a rockslide': 3, 'support of the yard': 4, crate: 6 },
  });
});

test.each(Object.entries<Target>(targets))('a blast hurts the %s the less the farther off it is', (_name, target) => {
  const [close, halfway, beyond] = [0, 0.5, 1.1].map((share) => {
    const before = target.hp;
    target.blast(target.pos.clone().setX(target.pos.x + share * RADIUS), RADIUS, 4);
    return before - target.hp;
  });
  expect(close).toBeGreaterThan(3.9);
  expect(halfway).toBeCloseTo(close! / 2);
  expect(beyond).toBe(0);
});

test('bricks let most of a blast through to whoever stands behind them, a heavy piece does not', () => {
  const { pool, physics, step } = structureYard();
  const shares = [{}, { debrisMass: 900 }].map((marks, index) => {
    const piece = new Mesh();
    piece.position.set(0, 0.5, 40 * index);
    Object.assign(piece.userData, marks);
    pool.add(piece, piece.scale, new Vector3(), new Vector3());
    step(0.1);
    const beside = (x: number) => new Vector3(x, 0.5, 40 * index);
    return physics.blastExposure(beside(-4), beside(4));
  });
  expect(shares[0]).toBeGreaterThan(0.6);
  expect(shares[1]).toBeLessThan(0.5);
  expect(shares[1]).toBeGreaterThan(0.1);
});

const { submarine, torpedo, crate, 'hatch of a submarine': hatch, 'support of the yard': post } = targets;

test.each(Object.entries({ submarine, hatch, torpedo, crate, post }))(
  'a shot hits the %s only if it flies that far',
  (_name, target) => {
    const above = (height: number) => target.pos.clone().setY(target.pos.y + height);
    expect(target.segmentContact(above(30), above(-1))).toBeDefined();
    expect(target.segmentContact(above(30), above(15))).toBeUndefined();
  },
);

const upright = (_x: number, _z: number, out = new Vector3()) => out.set(0, 1, 0);
const coopContext = { ...context, normal: upright, registerBird() {}, registerFlock() {} };
const { flock } = new ChickenCoop(coopContext, { x: 50, y: 0, z: 50 });
flock.release();
const movables = {
  ...{ rock: slide!.rocks[0]!, crate: yard.stack[1]!, barrel: yard.barrel, hen: flock.birds[0]! },
  ...{ wagon: train!.cars[2]!, submarine: sub! },
};

test.each(Object.entries(movables))('a blast throws the %s, the less the farther off it is', (_name, thing) => {
  const [close, halfway, beyond] = [0.2, 0.6, 1.6].map((share) => {
    const { velocity, position } = thing.body!;
    velocity.setZero();
    const { x, y, z } = position;
    thing.blast(new Vector3(x + share * RADIUS, y, z), RADIUS, 4);
    return -velocity.x;
  });
  expect(close).toBeGreaterThan(0.02);
  expect(halfway).toBeGreaterThan(0);
  expect(halfway).toBeLessThan(0.8 * close!);
  expect(beyond).toBeCloseTo(0);
});
