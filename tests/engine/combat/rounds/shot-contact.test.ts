import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { clusterBomblets, clusterShouldOpen } from '../../../../src/engine/combat/rounds/cluster';
import { shotContact, type TestedShot } from '../../../../src/engine/combat/rounds/shot-contact';
import type { GameEntity } from '../../../../src/engine/contracts/game-entity';

const ball = (x: number, radius: number, marks: Partial<GameEntity> = {}): GameEntity => ({
  alive: true,
  pos: new Vector3(x, 5, 0),
  radius,
  hitR: radius,
  kind: 'boulder',
  hitCheck(point) {
    return point.distanceTo(this.pos) <= radius;
  },
  ...marks,
});

const plane = ball(10, 10, { air: true, hitCheck: () => false });
const rock = ball(14, 2);
/** A round bursts in its leaves; steel flies through them to the trunk. */
const tree = ball(10, 5, {
  segmentContact: () => ({ point: new Vector3(5, 5, 0), fraction: 0.25 }),
  solidContact: () => ({ point: new Vector3(9, 5, 0), fraction: 0.45 }),
});
/** It reaches farther than its middle counts for an explosion. */
const beam = ball(40, 4, {
  contactRadius: 30,
  segmentContact: () => ({ point: new Vector3(18, 5, 0), fraction: 0.9 }),
});
const door = ball(9, 2, {
  segmentContact: (_a, _b, skip) => (skip?.has(7) ? undefined : { point: new Vector3(8, 5, 0), fraction: 0.4 }),
});

test.each<{
  what: string;
  entities: GameEntity[];
  shot?: TestedShot;
  height?: number;
  hit?: object | string;
  x?: number;
}>([
  { what: 'nothing', entities: [] },
  { what: 'the ground', entities: [rock], height: 5, hit: 'g', x: 0.5 },
  { what: 'the nearer of two', entities: [rock, door], hit: door, x: 8 },
  {
    what: 'what lies behind a pierced part',
    entities: [rock, door],
    shot: { skipParts: new Set([7]) },
    hit: rock,
    x: 12,
  },
  { what: 'the leaves of a tree', entities: [tree], hit: tree, x: 5 },
  { what: 'only its trunk when it is of steel', entities: [tree], shot: { kinetic: true }, hit: tree, x: 9 },
  { what: 'a long thing by its end', entities: [beam], hit: beam, x: 18 },
  { what: 'nothing of the dead', entities: [{ ...rock, alive: false }] },
  { what: 'nothing of its own plane', entities: [rock], shot: { ignoreEntity: rock } },
  { what: 'a plane that a large round passes', entities: [plane], shot: { owner: 'p', radius: 34 }, hit: plane, x: 20 },
  { what: 'no plane that a small round passes', entities: [plane], shot: { owner: 'p', radius: 15 } },
  { what: 'no plane that a large one of the enemy passes', entities: [plane], shot: { owner: 'e', radius: 34 } },
  { what: 'a wall before the plane', entities: [plane, rock], shot: { owner: 'p', radius: 34 }, hit: rock, x: 12 },
])('a round meets $what', ({ entities, shot = {}, height = 0, hit, x }) => {
  const contact = shotContact(new Vector3(0, 5, 0), new Vector3(20, 5, 0), shot, { height: () => height, entities });
  expect(contact?.hit).toBe(hit);
  if (x !== undefined) expect(contact?.point.x).toBeCloseTo(x, 1);
});

test('a cluster round opens low on its way down, into one charge ahead and six around', () => {
  const cases = [
    [0.44, -1, 5],
    [0.45, 1, 5],
    [0.45, -1, 8.1],
    [0.45, -1, 8],
  ] as const;
  expect(cases.map(([age, fall, height]) => clusterShouldOpen(age, fall, height))).toEqual([false, false, false, true]);
  const [ahead, ...around] = clusterBomblets([0, 10, 0], [20, -20, 0], 1);
  expect(ahead).toEqual({ position: [0, 10.15, 0], velocity: [11, -8, 0], central: true });
  expect(around).toHaveLength(6);
  // To all sides alike.
  const drift = around.reduce((sum, { velocity: [x, , z] }) => sum.add(new Vector3(x - 11, 0, z)), new Vector3());
  expect(drift.length()).toBeCloseTo(0);
  for (const { velocity, central } of around) {
    expect(Math.hypot(velocity[0] - 11, velocity[2])).toBeCloseTo(9);
    expect(central).toBe(false);
  }
});
