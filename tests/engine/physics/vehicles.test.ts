import { type Body, Box, RaycastVehicle, Vec3 } from 'cannon-es';
import { expect, test } from 'vitest';
import { MarkedBody } from '../../../src/engine/physics/bodies/marked-body';
import { SteadyVehicle } from '../../../src/engine/physics/bodies/steady-vehicle';
import { groundOf, STEP } from './small-worlds';

/** A car of 1.5 t over rolling ground, from bend to bend and into its brakes: where it and its wheels are, ten times. */
function film(build: (chassisBody: Body) => RaycastVehicle): number[][] {
  const physics = groundOf((x, z) => 0.4 * Math.sin(x / 6) + 0.3 * Math.sin(z / 5));
  const chassis = new MarkedBody({
    mass: 1500,
    shape: new Box(new Vec3(0.9, 0.4, 2.2)),
    position: new Vec3(0, 1.6, 0),
    allowSleep: false,
  });
  const vehicle = build(chassis);
  for (const z of [-1.4, 1.4]) {
    for (const x of [-0.9, 0.9]) {
      vehicle.addWheel({
        chassisConnectionPointLocal: new Vec3(x, -0.2, z),
        directionLocal: new Vec3(0, -1, 0),
        axleLocal: new Vec3(-1, 0, 0),
        radius: 0.4,
        suspensionRestLength: 0.5,
        suspensionStiffness: 45,
        dampingRelaxation: 4,
        dampingCompression: 5,
        maxSuspensionForce: 18_000,
        maxSuspensionTravel: 0.5,
        frictionSlip: 2.8,
        rollInfluence: 0.15,
      });
    }
  }
  vehicle.addToWorld(physics.world);
  const { wheelInfos } = vehicle;
  return Array.from({ length: 10 }, (_, moment) => {
    for (let step = 0; step < 24; step++) {
      const time = (24 * moment + step) * STEP;
      wheelInfos.forEach((_wheel, index) => {
        vehicle.applyEngineForce(time < 3 ? -1500 : 0, index);
        vehicle.setBrake(time < 3 ? 0 : 60, index);
        if (index > 1) vehicle.setSteeringValue(0.4 * Math.sin(2 * time), index);
      });
      physics.step(STEP);
    }
    const places = wheelInfos.flatMap(({ worldTransform, rotation }, index) => {
      vehicle.updateWheelTransform(index);
      return [...worldTransform.position.toArray(), ...worldTransform.quaternion.toArray(), rotation];
    });
    return [...chassis.position.toArray(), ...chassis.quaternion.toArray(), ...places];
  });
}

test('our cars drive like those of the physics library, wheel for wheel', () => {
  const theirs = film((chassisBody) => {
    return new RaycastVehicle({ chassisBody, indexRightAxis: 0, indexUpAxis: 1, indexForwardAxis: 2 });
  });
  const [from, to] = [theirs[0]!, theirs.at(-1)!];
  expect(Math.hypot(to[0]! - from[0]!, to[2]! - from[2]!)).toBeGreaterThan(8);
  const ours = film((chassis) => new SteadyVehicle(chassis));
  expect(ours).toEqual(theirs.map((moment) => moment.map((value) => expect.closeTo(value, 1))));
});
