import { Vector3 } from 'three';
import { levelled } from '../../../math/attitude';
import type { Point3 } from '../../../math/vectors';
import { centralGravityStep } from '../../planet-trajectory';

export interface FiringSolution {
  /** Over the horizon, rad. */
  pitch: number;
  direction: Vector3;
  /** How far above the target the shell passes, m. */
  error: number;
}

interface Field {
  readonly center: Readonly<Point3>;
  readonly mu: number;
  readonly radius: number;
}

/** rad. A tank on a hill must be able to fire at one that stands below it. */
const PITCH = { lowest: -1.2, highest: 0.95 };
const TRIAL = { step: 0.035 /* s */, steps: 220 };
const BISECTIONS = 12;
/** The miss of a trial that never gets there, m. */
const FAR_OFF = 100;

const up = new Vector3();
const level = new Vector3();
const goal = new Vector3();
const place = new Vector3();
const before = new Vector3();
const velocity = new Vector3();

/** The flatter of the two ways in which a shell of that speed gets round the planet to a point. */
export function solveBallisticPitch(from: Point3, target: Point3, speed: number, field: Field): FiringSolution | null {
  const { center, mu, radius } = field;
  const startRadius = up.subVectors(from, center).length();
  const targetRadius = goal.subVectors(target, center).length();
  const angle = up.normalize().angleTo(goal);
  if (angle < 1e-5) return null;
  levelled(level.copy(goal), up).normalize();
  const along = (pitch: number, out: Vector3): Vector3 =>
    out.copy(level).multiplyScalar(Math.cos(pitch)).addScaledVector(up, Math.sin(pitch));

  function trial(pitch: number): number {
    place.copy(up).multiplyScalar(startRadius);
    along(pitch, velocity).multiplyScalar(speed);
    let swept = 0;
    for (let step = 0; step < TRIAL.steps; step++) {
      before.copy(place);
      centralGravityStep(place, velocity, TRIAL.step, mu);
      const now = Math.atan2(place.dot(level), place.dot(up));
      if (now >= angle) return before.lerp(place, (angle - swept) / (now - swept)).length() - targetRadius;
      if (place.length() < 0.65 * radius) return -FAR_OFF;
      swept = now;
    }
    // A steep shot is still on its way: it was too high, not too short.
    return place.length() > targetRadius ? FAR_OFF : -FAR_OFF;
  }

  let { lowest, highest } = PITCH;
  if (trial(lowest) > 0 || trial(highest) < 0) return null;
  for (let step = 0; step < BISECTIONS; step++) {
    const middle = (lowest + highest) / 2;
    if (trial(middle) > 0) highest = middle;
    else lowest = middle;
  }
  const pitch = (lowest + highest) / 2;
  return { pitch, direction: along(pitch, new Vector3()), error: trial(pitch) };
}
