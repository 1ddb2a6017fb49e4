import { Vector3 } from 'three';
import { levelled } from '../../../../math/attitude';
import { ballisticElevation } from '../../../../math/ballistics';
import type { Point3 } from '../../../../math/vectors';
import { centralGravityStep, FLIGHT_STEP } from '../../../planet-trajectory';

export interface BallisticShot {
  readonly velocity: Vector3;
  /** Of flight, s. */
  time: number;
  speed: number;
}

const CORRECTIONS = 5;

const up = new Vector3();
const level = new Vector3();
const place = new Vector3();
const motion = new Vector3();

/** The low arc onto a point under the planet's gravity alone; currents are not allowed for. Null leaves `out` as it is. */
export function solveBallisticShot(
  origin: Readonly<Point3>,
  target: Readonly<Point3>,
  speed: number,
  mu: number,
  centre: Readonly<Point3>,
  out: BallisticShot = { velocity: new Vector3(), time: 0, speed: 0 },
): BallisticShot | null {
  const gravity = mu / up.subVectors(origin, centre).lengthSq();
  const height = level.subVectors(target, origin).dot(up.normalize());
  const range = levelled(level, up).length();
  const elevation = range < 0.01 ? undefined : ballisticElevation(range, height, speed, gravity);
  if (elevation === undefined) return null;
  const { velocity } = out;
  const along = speed * Math.cos(elevation);
  const time = range / along;
  velocity
    .copy(level)
    .setLength(along)
    .addScaledVector(up, speed * Math.sin(elevation));
  for (let pass = 0; pass < CORRECTIONS; pass++) {
    place.copy(origin);
    motion.copy(velocity);
    for (let left = time; left > 1e-8; left -= FLIGHT_STEP) {
      centralGravityStep(place, motion, Math.min(FLIGHT_STEP, left), mu, centre);
    }
    velocity.addScaledVector(place.subVectors(target, place), 1 / time);
  }
  out.time = time;
  out.speed = velocity.length();
  return out;
}
