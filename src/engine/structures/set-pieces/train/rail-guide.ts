import type { Body } from 'cannon-es';
import { Vector3 } from 'three';
import { levelled, signedAngle, turned } from '../../../../math/attitude';
import { FORWARD, UP } from '../../../../math/axes';
import { clamp } from '../../../../math/scalars';
import { addScaled } from '../../../physics/vectors';
import { RailPlace, type Railway } from './railways';

/** How hard the flanges hold: N per metre aside, N per m/s aside, N at most. */
const SIDE = { pull: 80000, calm: 35000, most: 200000 } as const;
/** N m per radian off the rails' heading, per rad/s, and at most. */
const HEADING = { pull: 260000, calm: 110000, most: 200000 } as const;
/** N m per kilogram for a whole tilt, per kilogram and rad/s, and at most. */
const LEVEL = { pull: 60, calm: 18, most: 400000 } as const;
/** N per m/s too slow, and the most forwards and backwards. */
const MOTOR = { pull: 18000, most: 100000, brake: 80000 } as const;

const rail = new RailPlace();
const right = new Vector3();
const way = new Vector3();

/** One step of a car on its rails: they hold it in line, turn it and keep it upright. Answers their `slope`. */
export function guideCar(body: Body, railway: Railway, dir: number): number {
  const { position, velocity, angularVelocity: spin, force, torque, quaternion, mass } = body;
  const { tangent, ahead, axis, upright } = rail;
  railway.find(position, dir, rail);

  right.crossVectors(axis, tangent);
  const offset = way.subVectors(position, rail.position).dot(right);
  addScaled(force, right, clamp(-SIDE.pull * offset - SIDE.calm * right.dot(velocity), -SIDE.most, SIDE.most));

  const turn = signedAngle(turned(FORWARD, quaternion, way).multiplyScalar(dir), ahead, axis);
  addScaled(torque, axis, clamp(HEADING.pull * turn - HEADING.calm * axis.dot(spin), -HEADING.most, HEADING.most));

  turned(UP, quaternion, way).cross(upright).multiplyScalar(LEVEL.pull).addScaledVector(spin, -LEVEL.calm);
  railway.limit(levelled(way, axis).multiplyScalar(mass), LEVEL.most);
  addScaled(torque, way);
  return rail.slope;
}

/**
 * The motor's part of the same step, for the car that was guided last. It also bears the weight of the train on a slope,
 * `burden` in N: a slow one would else stand still on the climbs.
 */
export function pullCar({ velocity, force }: Body, dir: number, speed: number, burden: number): void {
  const missing = speed - dir * rail.tangent.dot(velocity);
  addScaled(force, rail.tangent, dir * clamp(MOTOR.pull * missing + burden * dir, -MOTOR.brake, MOTOR.most));
}
