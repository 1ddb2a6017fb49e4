import { Vec3 } from 'cannon-es';
import { expect, test } from 'vitest';
import type { GameEntity } from '../../../src/engine/contracts/game-entity';
import { dropBox, flatGround, run, wall } from './small-worlds';

const everySixth = 6;

test('a standing body is in the world only while something that moves is near', () => {
  const physics = flatGround();
  const { regions, world } = physics;
  const house = wall(physics, 0);
  const reach = house.boundingRadius;
  const tree = wall(physics, 0);
  tree.regionRadius = 45;
  regions.ensure({ x: 0, z: 0 });
  const present = (from: number): boolean[] => {
    for (let call = 0; call < everySixth; call++) regions.update([{ x: from, z: 0 }], { radius: 140 });
    return [house.world === world, tree.world === world];
  };
  regions.enable([{ x: 0, z: 0 }]);
  expect(present(58 + reach)).toEqual([true, true]);
  expect(present(62 + reach)).toEqual([true, false]);
  expect(present(173 + reach)).toEqual([true, false]);
  expect(present(177 + reach)).toEqual([false, false]);
  expect(present(142 + reach)).toEqual([false, false]);
  expect(present(138 + reach)).toEqual([true, false]);

  // Whoever asks for a circle gets all that it touches, also right after one beside it.
  for (const round of [1, 2]) {
    expect(present(400), `round ${round}`).toEqual([false, false]);
    for (const [x, isThere] of [
      [70 + reach, false],
      [56 + reach, false],
      [54 + reach, true],
    ] as const) {
      regions.ensure({ x, z: 0 });
      expect(house.world === world, `${x} m away`).toBe(isThere);
    }
  }

  // And the camera never looks into one that is not there yet.
  present(400);
  expect(physics.cameraFraction({ x: -20, y: 2, z: 0 }, { x: 20, y: 2, z: 0 })).toBeLessThan(1);
  present(400);
  expect(physics.cameraPointClear({ x: 0, y: 2, z: 0 })).toBe(false);

  // Debris brings a house back, but only traffic brings a tree.
  present(400);
  const debris = dropBox(physics, [20, 30, 0]);
  expect(present(400)).toEqual([true, false]);
  debris.gameEntity = { kind: 'traffic' } as GameEntity;
  expect(present(400)).toEqual([true, true]);

  present(400);
  physics.removeBlock(house, house.shapes[0] as (typeof house.shapes)[number]);
  expect(present(0)).toEqual([false, true]);
  expect(regions.state()).toMatchObject({ registered: 2, active: 1, totalShapes: 1 });
  // What was felled is in nobody's way again.
  physics.remove(tree);
  expect(present(0)).toEqual([false, false]);
  const kinematic = physics.kinematicBox({ x: 0, y: 1, z: 0 }, { x: 1, y: 1, z: 1 });
  regions.register(kinematic);
  expect(regions.registry.has(kinematic)).toBe(false);
});

test('a hinged slab swings about its edge and falls when it has turned too far', () => {
  const physics = flatGround();
  const { links } = physics;
  const slab = physics.body(
    { position: { x: 1.5, y: 6, z: 0 }, quaternion: { x: 0, y: 0, z: 0, w: 1 }, userData: {} },
    { x: 3, y: 0.3, z: 4 },
  );
  const edge = [
    { x: 0, y: 6, z: -2 },
    { x: 0, y: 6, z: 2 },
  ] as const;
  expect(physics.temporaryHinge(slab, edge)).toBeDefined();
  run(physics, 0.5);
  const free = 6 - 0.5 * 9.81 * 0.5 ** 2;
  expect(slab.position.y).toBeGreaterThan(free + 0.2);
  expect(Math.abs(slab.pointToWorldFrame(new Vec3(-1.5, 0, 0)).y - 6)).toBeLessThan(0.05);
  run(physics, 2.5);
  expect(links.state()).toMatchObject({ active: 0, created: 1, released: 1 });
  expect(slab.position.y).toBeLessThan(0.6);
});

test('a slab that is thrown aside tears at its hinge, and is not held like a nail', () => {
  const physics = flatGround();
  const slab = physics.body(
    { position: { x: 1.5, y: 6, z: 0 }, quaternion: { x: 0, y: 0, z: 0, w: 1 }, userData: {} },
    { x: 3, y: 0.3, z: 4 },
    { x: 8, y: 0, z: 0 },
  );
  physics.temporaryHinge(slab, [
    { x: 0, y: 6, z: -2 },
    { x: 0, y: 6, z: 2 },
  ]);
  run(physics, 0.1);
  expect(slab.pointToWorldFrame(new Vec3(-1.5, 0, 0)).x).toBeGreaterThan(0.2);
});

test('a slab that hangs quietly from its edge falls when the hinge wears out', () => {
  const physics = flatGround();
  const slab = physics.body(
    { position: { x: 0, y: 6, z: 0 }, quaternion: { x: 0, y: 0, z: 0, w: 1 }, userData: {} },
    { x: 0.3, y: 3, z: 4 },
  );
  physics.temporaryHinge(slab, [
    { x: 0, y: 7.5, z: -2 },
    { x: 0, y: 7.5, z: 2 },
  ]);
  run(physics, 2.3);
  expect(slab.position.y).toBeCloseTo(6, 1);
  run(physics, 1.5);
  expect(slab.position.y).toBeLessThan(2);
});

test('a full pool, a short axis and a dead anchor give no hinge', () => {
  const physics = flatGround();
  const { links, ground } = physics;
  const slab = dropBox(physics, [0, 5, 0]);
  const from = new Vec3(0, 0, 5);
  expect(links.hinge(slab, ground, from, new Vec3(0.25, 0, 5))).toBeUndefined();
  expect(links.hinge(slab, ground, from, new Vec3(1, 0, 5), () => false)).toBeUndefined();
  links.max = 1;
  expect(links.hinge(slab, ground, from, new Vec3(1, 0, 5))).toBeDefined();
  expect(links.hinge(slab, ground, from, new Vec3(1, 0, 5))).toBeUndefined();
  expect(links.skipped).toBe(1);
  physics.remove(slab);
  expect(physics.world.constraints).toHaveLength(0);
});
