import { Body } from 'cannon-es';
import { Matrix4, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { Airship, type AirshipCourse } from '../../../../src/engine/structures/aircraft/airship';
import { ChickenCoop } from '../../../../src/engine/structures/flock/chicken-coop';
import { CHICKEN_LEG_PARTS } from '../../../../src/engine/structures/flock/chicken-models';
import { RoadVehicle } from '../../../../src/engine/structures/vehicles/road-vehicle';
import { signedAngle } from '../../../../src/math/attitude';
import { planetFlight } from '../aircraft/flight';
import { heightAt, onGround, PLAIN, planet, STEP, toLocal, toWorld, traffic } from './planet';

test.each(['car', 'truck'] as const)('a %s keeps its circle on the flank of the hill, far from the player', (type) => {
  const { context, step, uprightness } = traffic(-60, 20);
  const vehicle = new RoadVehicle(context, -60, 20, true, type);
  const seen = { off: 0, way: 0 };
  step(30, () => {
    const { x, z } = toLocal(vehicle.pos);
    seen.off = Math.max(
      seen.off,
      Math.abs(Math.hypot(x - vehicle.centre.x, z - vehicle.centre.z) - vehicle.orbitRadius),
    );
    seen.way += vehicle.speed * STEP;
  });
  expect(seen.off).toBeLessThan(5);
  expect(seen.way).toBeGreaterThan(0.6 * 30 * vehicle.spec.speed);
  expect(uprightness(vehicle.g)).toBeGreaterThan(0.9);
});

test('a patrol whose circle leads into the bay turns at the shore', () => {
  const { context, step } = traffic(90, 0);
  const vehicle = new RoadVehicle(context, 90, 0, true);
  Object.assign(vehicle.centre, { x: 90 + vehicle.orbitRadius, z: 0 });
  let lowest = PLAIN;
  step(30, () => {
    lowest = Math.min(lowest, toLocal(vehicle.pos).y);
    return vehicle.isReversed;
  });
  step(8, () => {
    lowest = Math.min(lowest, toLocal(vehicle.pos).y);
  });
  expect(vehicle.isReversed).toBe(true);
  expect(lowest).toBeGreaterThan(-0.5);
});

test('a parked armoured car fires past its own hull, and goes up along the local up', () => {
  const { context, step, player, shooters, explosions, ground } = traffic(0, 0);
  player.copy(onGround(0, 60));
  const vehicle = new RoadVehicle(context, 0, 0, false, 'apc');
  step(2.5);
  expect(shooters).toEqual([vehicle]);
  vehicle.destroy();
  expect(ground.altitude(explosions[0]!)).toBeCloseTo(2);
  expect(() => new RoadVehicle({ ...context, toWorld: undefined } as never, 0, 0)).toThrow(
    'requires a globe site context',
  );
});

test('all eight birds leave a broken coop, and run over the true ground with their feet on it', () => {
  const { context, step, actors, ground } = planet();
  const coopContext = {
    ...context,
    registerBird() {},
    registerFlock: (flock: (typeof actors)[0]) => void actors.push(flock),
  };
  const coop = new ChickenCoop(coopContext, { x: -50, y: heightAt(-50, 0) + 0.2, z: 0, yaw: Math.PI / 2 });
  const { flock } = coop;
  step(1);
  coop.release(coop.walls[2]!);
  coop.settle();
  // The door falls outwards over its lower edge.
  expect(context.physics.links.links).toHaveLength(1);
  const leg = new Matrix4();
  let stretched = 0;
  step(25, () => {
    // Also on the coop's own floor and on its fallen door.
    for (let index = 0; index < flock.legs.count; index++) {
      flock.legs.getMatrixAt(index, leg);
      const { pos } = flock.birds[Math.floor(index / 2)]!;
      stretched = Math.max(stretched, new Vector3().setFromMatrixPosition(leg).distanceTo(pos));
    }
    return flock.state().escaped === 8;
  });
  expect(flock.state().escaped).toBe(8);
  expect(stretched).toBeLessThan(1);
  for (const { waypoint } of flock.birds) expect(ground.water(waypoint!), 'they stay on dry land').toBeUndefined();

  const corners = CHICKEN_LEG_PARTS.getAttribute('position');
  const runners = flock.birds.filter(({ support }) => support && context.physics.isTerrainBody(support.body));
  expect(runners.length).toBeGreaterThan(3);
  for (const { index, pos, feet } of runners) {
    expect(Math.abs(ground.altitude(pos))).toBeLessThan(0.03);
    flock.legs.getMatrixAt(2 * index, leg);
    const heights = Array.from({ length: corners.count }, (_, corner) =>
      ground.altitude(new Vector3().fromBufferAttribute(corners, corner).applyMatrix4(leg)),
    );
    expect(Math.min(...heights)).toBeCloseTo(feet[0]!.swing, 2);
  }

  const swimmer = flock.birds[0]!;
  const { x, y, z } = toWorld({ x: 200, y: 1, z: 0 });
  swimmer.body.position.set(x, y, z);
  step(3);
  expect(swimmer.swimming).toBe(true);
  expect(toLocal(swimmer.pos).y).toBeCloseTo(0.12, 0);
});

test('the airship holds its height on the course that it is given, and sinks when it is holed', () => {
  const { context, step, uprightness } = planet();
  const course: AirshipCourse = (ship, target) => {
    toWorld(ship.circlePoint(target).setY(ship.nominal), target);
    return ship.cruiseHeight(PLAIN, PLAIN) - toLocal(ship.body.position).y;
  };
  const airship = new Airship(context, { x: 0, y: PLAIN, z: 0 }, { course });
  step(30);
  const { x, y, z } = toLocal(airship.pos);
  expect(y).toBeCloseTo(PLAIN + 48, 0);
  expect(Math.hypot(x, z)).toBeGreaterThan(30);
  expect(uprightness(airship.g)).toBeGreaterThan(0.99);
  airship.hitDamage(100);
  step(3);
  expect(toLocal(airship.pos).y).toBeLessThan(y - 8);
});

test('the helicopter ferries the tank, circles, turns left on a positive steer, and sets it down', () => {
  const { airlift, tank, player, hands, headings, messages, ground, summit, landing, physics, fly } = planetFlight();
  fly(3);
  expect(airlift.muzzleVelocity(tank.position).dot(airlift.direction)).toBeCloseTo(26.5, -0.5);
  fly(50);
  expect([airlift.phase, ...headings]).toEqual(['orbit', 'КУРС — ВУЛКАН · ОРУДИЕ РАБОТАЕТ']);
  expect(ground.distance(airlift.position, summit)).toBeCloseTo(95, -1.3);
  expect(ground.altitude(player.pos)).toBeCloseTo(52 - 7.85 - 1.8, 1);

  const before = airlift.direction.clone();
  hands.steer = 1;
  fly(1);
  expect(signedAngle(before, airlift.direction, airlift.position.clone().normalize())).toBeCloseTo(0.85, 1);
  hands.steer = 0;
  airlift.land();
  fly(60);
  expect(messages.at(-1)).toBe('СТРОПЫ ОТЦЕПЛЕНЫ. ТАНК НА ЗЕМЛЕ.');
  expect(tank.type).toBe(Body.DYNAMIC);
  for (let count = 0; count < 120; count++) physics.step(STEP);
  expect(physics.rootPosition(new Vector3()).distanceTo(landing)).toBeLessThan(1.5);
});
