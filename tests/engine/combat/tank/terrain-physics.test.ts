import { Body, type ContactEquation, RaycastResult, Vec3 } from 'cannon-es';
import { describe, expect, test } from 'vitest';
import { TerrainPhysics } from '../../../../src/engine/combat/tank/terrain-physics';
import type { BodyKit } from '../../../../src/engine/contracts/physics-host';
import { dropBox, flatGround, groundOf, heightsOf, run, STEP, wall } from '../../physics/small-worlds';

const LEVEL = { x: 0, y: 0, z: 0, w: 1 };

describe('the ground', () => {
  test('is as wide as it is deep, and a crater at the east edge reaches the columns beyond it', () => {
    const heights = new Float32Array(201 * 261);
    const physics = new TerrainPhysics(heights, 200, 500, 5, 260, 650);
    expect(physics.groundShape.data).toHaveLength(261);
    heights[30 * 201 + 200] = -4;
    physics.terrainChanged(heights, 200, 200, 30, 30);
    expect([200, 230, 260].map((column) => physics.groundShape.data[column]?.[230])).toEqual([-4, -4, -4]);
    expect(() => new TerrainPhysics(heights, 200, 500, 5)).toThrow('Heightfield dimensions do not match');
  });

  test('meets every ray on a steep diagonal slope, at the height that it is drawn at', () => {
    const height = (x: number, z: number): number => 0.6 * x + 0.6 * z;
    const { world } = groundOf(height);
    let missed = 0;
    for (let x = -60; x < 60; x += 1.7) {
      for (let z = -60; z < 60; z += 1.3) {
        const top = new Vec3(x, height(x, z) + 1.2, z);
        let found = Number.NaN;
        world.raycastAll(top, top.vsub(new Vec3(0, 2, 0)), { skipBackfaces: true }, (hit) => {
          found = hit.hitPointWorld.y;
        });
        if (!(Math.abs(found - height(x, z)) < 1e-4)) missed++;
      }
    }
    expect(missed).toBe(0);
  });

  test('a heap that is thrown up carries what falls on it, and stops rays', () => {
    const land = (x: number): number => (x < -60 ? -5 : 0);
    const physics = groundOf(land);
    const heap = heightsOf((x, z) => (Math.hypot(x, z) < 12 ? 8 : land(x)));
    physics.terrainChanged(heap, 17, 23, 17, 23);
    const box = dropBox(physics, [1, 10, 1]);
    run(physics, 2);
    expect(box.position.y).toBeCloseTo(8.5, 1);
    const hit = new RaycastResult();
    physics.world.raycastClosest(new Vec3(-3, 30, -3), new Vec3(-3, -5, -3), {}, hit);
    expect(hit.hitPointWorld.y).toBeCloseTo(8);
  });

  test('a crater wakes what lies within 12 m of it', () => {
    const physics = flatGround();
    // Columns 10–12 lie at x −50…−40.
    const near = dropBox(physics, [-29, 0.5, 0]);
    const far = dropBox(physics, [-27, 0.5, 0]);
    run(physics, 3);
    physics.terrainChanged(
      heightsOf(() => 0),
      10,
      12,
      18,
      22,
    );
    expect([near.sleepState, far.sleepState]).toEqual([Body.AWAKE, Body.SLEEPING]);
  });
});

describe('the step', () => {
  test.each([
    { dt: STEP, kinetics: 0, parts: 1 },
    { dt: STEP, kinetics: 1, parts: 2 },
    { dt: 0.05, kinetics: 1, parts: 5 },
  ])('$dt s with $kinetics steel rounds runs as $parts', ({ dt, kinetics, parts }) => {
    const physics = flatGround();
    const round = dropBox(physics, [0, 50, 0]);
    if (kinetics > 0) physics.kinetics.add(round);
    let steps = 0;
    physics.world.addEventListener('postStep', () => steps++);
    physics.step(dt);
    expect(steps).toBe(parts);
    expect(physics.world.dt).toBeCloseTo(dt / parts);
  });

  test('what a force holds up stays up while a steel round flies', () => {
    const physics = flatGround();
    physics.kinetics.add(dropBox(physics, [20, 80, 0]));
    const rocket = dropBox(physics, [40, 48, 0]);
    const airship = dropBox(physics, [0, 48, 0], 3);
    for (let step = 0; step < 120; step++) {
      if (step < 60) rocket.force.y += rocket.mass * 20;
      airship.force.y += airship.mass * 9.81;
      physics.step(STEP);
    }
    expect(Math.abs(airship.velocity.y)).toBeLessThan(0.001);
  });

  test('what turns something turns it as fast while a steel round flies', () => {
    const [calm = 0, busy = 0] = [false, true].map((isFlying) => {
      const physics = flatGround();
      if (isFlying) physics.kinetics.add(dropBox(physics, [20, 80, 0]));
      const mill = dropBox(physics, [0, 48, 0], 3);
      for (let step = 0; step < 30; step++) {
        mill.torque.y += mill.mass;
        physics.step(STEP);
      }
      return mill.angularVelocity.y;
    });
    expect(busy / calm).toBeCloseTo(1, 1);
  });

  test('two that run into each other are told of each other', () => {
    const physics = flatGround();
    const pair = [-2, 2].map((x) => dropBox(physics, [x, 9, 0])) as [Body, Body];
    const met = new Map<Body, Body>();
    for (const one of pair) {
      one.velocity.set(-3 * one.position.x, 0, 0);
      one.addEventListener('collide', ({ body }: { body: Body }) => met.set(one, body));
    }
    run(physics, 0.5);
    expect(pair.map((one) => met.get(one) === pair[0])).toEqual([false, true]);
    expect(met.get(pair[0])).toBe(pair[1]);
  });

  test('a first touch is told once, whichever bodies come and go', () => {
    const physics = flatGround();
    const others = [-20, -10, 10].map((x) => dropBox(physics, [x, 0.5, 0]));
    const box = dropBox(physics, [0, 0.505, 0]);
    let touches = 0;
    const contacts = new Set<ContactEquation>();
    box.addEventListener('collide', ({ contact }: { contact: ContactEquation }) => {
      touches++;
      contacts.add(contact);
    });
    run(physics, 0.5);
    const atFirst = touches;
    expect(atFirst).toBeGreaterThan(0);
    for (const other of others) {
      physics.remove(other);
      run(physics, 0.2);
    }
    expect(touches).toBe(atFirst);
    for (const again of [1, 2]) {
      const before = touches;
      box.position.y += 1;
      box.wakeUp();
      run(physics, 1.5);
      expect(touches, `fall ${again}`).toBeGreaterThan(before);
    }
  });
});

describe('loose bodies', () => {
  test('a tower of boxes stands still and falls asleep, and falls when its foot goes', () => {
    const physics = flatGround();
    const tower = [0, 1, 2, 3, 4].map((level) => dropBox(physics, [0, 0.5 + level, 0]));
    run(physics, 4);
    const top = tower[4]!;
    expect(tower.map((body) => body.sleepState)).toEqual(tower.map(() => Body.SLEEPING));
    expect(top.position.y).toBeCloseTo(4.5, 1);
    expect(Math.hypot(top.position.x, top.position.z)).toBeLessThan(0.05);
    physics.remove(tower[0]);
    run(physics, 3);
    expect(top.position.y).toBeCloseTo(3.5, 1);
  });

  test('what lies on a part of a building falls when that part goes', () => {
    const physics = flatGround();
    const level = { x: 0, y: 0, z: 0, w: 1 };
    const house = physics.compound({ x: 0, y: 0, z: 0 }, level);
    const roof = physics.block(house, { x: 4, y: 1, z: 4 }, { x: 0, y: 4, z: 0 });
    physics.block(house, { x: 1, y: 1, z: 1 }, { x: 8, y: 0.5, z: 0 });
    const rubble = dropBox(physics, [0, 5.1, 0]);
    run(physics, 4);
    expect([rubble.sleepState, rubble.position.y]).toEqual([Body.SLEEPING, expect.closeTo(5, 1)]);
    physics.removeBlock(house, roof);
    run(physics, 3);
    expect(rubble.position.y).toBeCloseTo(0.5, 1);
  });

  test('the marks of a fragment decide its mass and shape', () => {
    const physics = flatGround();
    const size = { x: 2, y: 2, z: 2 };
    const mesh = { position: { x: 0, y: 9, z: 0 }, quaternion: { x: 0, y: 0, z: 0, w: 1 }, userData: {} };
    const pear = physics.body({ ...mesh, userData: { sphereRadius: 1.35 } }, size);
    expect(pear.mass).toBe(8 * 70);
    const sliver = physics.body(mesh, { x: 1, y: 0.01, z: 1 }, undefined, undefined, 100);
    expect(sliver.mass).toBeCloseTo(2);
    expect(sliver.aabb.upperBound.y - sliver.aabb.lowerBound.y).toBeCloseTo(0.24);
    expect(physics.body({ ...mesh, userData: { debrisMass: 650 } }, size).mass).toBe(650);
  });

  test('an explosion right at the centre throws a body straight up, and none throws one through walls', () => {
    const physics = flatGround();
    const box = dropBox(physics, [3, 5, 0]);
    physics.blast(box, { x: 3, y: 5, z: 0 }, 8, 400);
    expect(box.velocity.y).toBeCloseTo(100 / box.mass);
    expect(Math.hypot(box.velocity.x, box.velocity.z)).toBeCloseTo(0);
    physics.blast(box, { x: 2, y: 5, z: 0 }, 36, 60_000);
    expect(box.velocity.length()).toBeLessThan(50);
  });
});

describe('queries', () => {
  const centre = { x: 0, y: 1, z: 0 };

  test('a blast is weakened by what stands in its way', () => {
    const physics = flatGround();
    const post = dropBox(physics, [5, 1, 0], 0.2);
    post.blastTransmission = 0.8;
    // Only the middle ray meets the post.
    expect(physics.blastExposure(centre, { x: 10, y: 1, z: 0 })).toBeCloseTo(0.9);
    const behind = { x: 10, y: 1, z: -30 };
    expect(physics.blastExposure(centre, behind)).toBe(1);
    const house = wall(physics, -5);
    expect(physics.blastExposure(centre, { x: -10, y: 1, z: 0 })).toBeCloseTo(0.12);
    expect(physics.blastExposure(centre, { x: -5, y: 1, z: 0 }, { body: house })).toBe(1);
    expect(physics.blastExposure(centre, { x: 0, y: -3, z: 9 })).toBeCloseTo(0.025);
  });

  test('what flies past is met where it is now', () => {
    const physics = flatGround();
    const shot = dropBox(physics, [-30, 20, 0]);
    shot.velocity.set(90, 0, 0);
    for (let step = 0; step < 20; step++) {
      physics.step(STEP);
      const { x, y, z } = shot.position;
      expect(physics.world.raycastAny(new Vec3(x, y + 5, z), new Vec3(x, y, z))).toBe(true);
    }
  });

  test('of several walls on its way a ray tells of the nearest', () => {
    const physics = flatGround();
    const [, near] = [20, 10, 30].map((x) => wall(physics, x));
    const hit = new RaycastResult();
    physics.world.raycastClosest(new Vec3(0, 1, 0), new Vec3(50, 1, 0), {}, hit);
    expect([hit.body === near, hit.distance]).toEqual([true, expect.closeTo(9.85)]);
    // After that one meets nothing in the open sky.
    const [up, higher] = [new Vec3(0, 50, 0), new Vec3(0, 90, 0)];
    expect([physics.world.raycastAny(up, higher), physics.world.raycastClosest(up, higher, {}, hit)]).toEqual([
      false,
      false,
    ]);
  });

  test('the camera stops short of a wall and never ends up inside one', () => {
    const physics = flatGround();
    const house = wall(physics, 10.15);
    expect(physics.cameraFraction(centre, { x: 20, y: 1, z: 0 })).toBeCloseTo(0.4575);
    expect(physics.cameraFraction(centre, centre)).toBe(1);
    expect(physics.cameraPointClear({ x: 10.1, y: 1, z: 0 })).toBe(false);
    expect(physics.cameraPointClear({ x: 8, y: 1, z: 0 })).toBe(true);
    expect(physics.cameraPointClear({ x: Number.NaN, y: 1, z: 0 })).toBe(false);
    // Past bricks it looks.
    house.cameraObstacle = false;
    expect(physics.cameraFraction(centre, { x: 20, y: 1, z: 0 })).toBe(1);
    expect(physics.cameraPointClear({ x: 10.1, y: 1, z: 0 })).toBe(true);
  });
});

test('where things fall sideways, blasts, ramps and rigs know it', () => {
  const physics: BodyKit = flatGround();
  physics.gravityAt = (_point, out) => out.set(-9.81, 0, 0);
  const box = physics.body({ position: { x: 0, y: 20, z: 0 }, quaternion: LEVEL, userData: {} }, { x: 1, y: 1, z: 1 });
  physics.blast(box, { x: 0, y: 20, z: 0 }, 8, 400);
  expect(box.velocity.x).toBeCloseTo(100 / box.mass);
  expect(box.velocity.y).toBeCloseTo(0);
  const { beam, cargo } = physics.beamRig({ x: 0, y: 50, z: 0 });
  expect(cargo.position.x - beam.position.x).toBeCloseTo(1.45);
  expect(physics.ramp({ x: 0, y: 120, z: 0 }, 0.7).body.vectorToWorldFrame(Vec3.UNIT_Y).x).toBeCloseTo(1);
  // A low wall across the sight shields what lies behind it, and the rays spread along it.
  const fence = physics.compound({ x: 5, y: 80, z: 0 }, LEVEL);
  physics.block(fence, { x: 4, y: 0.2, z: 8 }, { x: 0, y: 0, z: 0 });
  expect(physics.blastExposure({ x: 5, y: 75, z: 0 }, { x: 5, y: 85, z: 0 }, { extent: 3 })).toBeCloseTo(0.12);
});
