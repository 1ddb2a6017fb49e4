import { type Body, Vec3 } from 'cannon-es';
import { GRAVITY } from '../../../../math/ballistics';
import { angleDifference, clamp } from '../../../../math/scalars';
import type { RailRoute } from '../../../contracts/structure-context';

/** A straight railway along z at `x`, or a closed route. */
export interface Railway {
  x: number;
  height(z: number): number;
  route?: RailRoute;
}

/** A car looks this far ahead, so that it turns with the rails and not after them, m. */
const LOOK_AHEAD = 5;
/** The straight railway's climb is measured so far to both sides, m. */
const REACH = 3;

/** How hard the flanges hold: N per metre aside, N per m/s aside, N at most. */
const SIDE = { pull: 80000, calm: 35000, most: 200000 } as const;
/** N m per radian off the rails' heading, per rad/s, and at most. */
const HEADING = { pull: 260000, calm: 110000, most: 200000 } as const;
/** N m per kilogram for a whole tilt, per kilogram and rad/s, and at most. */
const LEVEL = { pull: 60, calm: 18, most: 400000 } as const;
/** N per m/s too slow, and the most forwards and backwards. */
const MOTOR = { pull: 18000, most: 100000, brake: 80000 } as const;

/** The rails under a car: a point, the unit tangent there and farther ahead, and the climb along it. */
const rail = { x: 0, z: 0, tx: 0, tz: 1, grade: 0, aheadX: 0, aheadZ: 1 };
const forward = new Vec3();
const up = new Vec3();
const upright = new Vec3();
const tilt = new Vec3();

/** Metres of climb per metre of the straight railway. */
export function straightGrade({ height }: Railway, z: number): number {
  return (height(z + REACH) - height(z - REACH)) / (2 * REACH);
}

/** One step of a car on its rails: they hold it in line, turn it and keep it upright. */
export function guideCar(body: Body, railway: Railway, dir: number): void {
  const { position, velocity, angularVelocity: spin, force, torque, quaternion, mass } = body;
  findRail(railway, position, dir);
  const { tx, tz, grade } = rail;

  const offset = (position.x - rail.x) * tz - (position.z - rail.z) * tx;
  const drift = velocity.x * tz - velocity.z * tx;
  const aside = clamp(-SIDE.pull * offset - SIDE.calm * drift, -SIDE.most, SIDE.most);
  force.x += aside * tz;
  force.z -= aside * tx;

  forward.set(0, 0, 1);
  quaternion.vmult(forward, forward);
  const turn = angleDifference(Math.atan2(rail.aheadX * dir, rail.aheadZ * dir), Math.atan2(forward.x, forward.z));
  torque.y += clamp(HEADING.pull * turn - HEADING.calm * spin.y, -HEADING.most, HEADING.most);

  up.set(0, 1, 0);
  quaternion.vmult(up, up);
  upright.set(-tx * grade, 1, -tz * grade);
  upright.normalize();
  up.cross(upright, tilt);
  torque.x += clamp(mass * (LEVEL.pull * tilt.x - LEVEL.calm * spin.x), -LEVEL.most, LEVEL.most);
  torque.z += clamp(mass * (LEVEL.pull * tilt.z - LEVEL.calm * spin.z), -LEVEL.most, LEVEL.most);
}

/**
 * The motor's part of the same step, for the car that was guided last. It also bears the weight of the train, `load` in
 * kg, on a slope: a slow one would else stand still on the climbs.
 */
export function pullCar({ velocity, force }: Body, dir: number, speed: number, load: number): void {
  const { tx, tz, grade } = rail;
  const missing = speed - dir * (velocity.x * tx + velocity.z * tz);
  const climb = load * GRAVITY * grade * dir;
  const pull = dir * clamp(MOTOR.pull * missing + climb, -MOTOR.brake, MOTOR.most);
  force.x += pull * tx;
  force.z += pull * tz;
}

function findRail(railway: Railway, { x, z }: Vec3, dir: number): void {
  const { route } = railway;
  const here = route?.nearest(x, z);
  if (!route || !here) {
    rail.x = railway.x;
    rail.z = z;
    rail.tx = rail.aheadX = 0;
    rail.tz = rail.aheadZ = 1;
    rail.grade = straightGrade(railway, z);
    return;
  }
  const ahead = route.at(here.s + dir * LOOK_AHEAD);
  rail.x = here.x;
  rail.z = here.z;
  rail.tx = here.tx;
  rail.tz = here.tz;
  rail.grade = here.grade;
  rail.aheadX = ahead.tx;
  rail.aheadZ = ahead.tz;
}
