import { Vector3 } from 'three';
import type { SphericalSurface } from '../../../../engine/contracts/spherical-surface';
import { signedAngle } from '../../../../math/attitude';
import { clamp } from '../../../../math/scalars';
import type { Point3 } from '../../../../math/vectors';
import { arcBetween, arcStep, levelHeading } from '../arcs';

const up = new Vector3();
const heading = new Vector3();
const next = new Vector3();

/** Where a creature is on a planet and which way it faces. Goals are unit directions; lengths are m of arc. */
export class SphereWalker {
  /** Its unit direction from the centre. */
  readonly n: Vector3;
  /** A unit vector along its slope. */
  readonly forward: Vector3;

  /** `canTraverse` is asked about every step, from one direction to another. */
  constructor(
    private readonly terrain: Pick<SphericalSurface, 'normalAt'>,
    private readonly radius: number,
    start: Readonly<Point3>,
    facing: Readonly<Point3>,
    private readonly canTraverse: (from: Vector3, to: Vector3) => boolean,
  ) {
    this.n = new Vector3().copy(start).normalize();
    this.forward = levelHeading(facing, terrain.normalAt(this.n, up));
  }

  arcTo(goal: Readonly<Point3>): number {
    return arcBetween(this.n, goal, this.radius);
  }

  ahead(length: number, out: Vector3): Vector3 {
    return arcStep(this.n, levelHeading(this.forward, this.n, heading), length, this.radius, out);
  }

  /** The first place that it can walk straight to, at one of the turns (rad) from the way that `toward` points. */
  firstFree(toward: Readonly<Point3>, turns: readonly number[], length: () => number): Vector3 | null {
    const { n } = this;
    for (const turn of turns) {
      const place = arcStep(n, levelHeading(toward, n, heading).applyAxisAngle(n, turn), length(), this.radius, next);
      if (this.canTraverse(n, place)) return place.clone();
    }
    return null;
  }

  /** At `rate` rad/s. Returns the angle that was left before this turn. */
  turnTo(goal: Readonly<Point3>, dt: number, rate: number): number {
    const { n, forward } = this;
    this.terrain.normalAt(n, up);
    const angle = signedAngle(forward, ontoSlope(levelHeading(goal, n, heading), n, up), up);
    // One that already faces its goal keeps its very heading, and so its ground fit.
    if (Math.abs(angle) > 1e-4) forward.applyAxisAngle(up, clamp(angle, -rate * dt, rate * dt)).normalize();
    return Math.abs(angle);
  }

  /** Straight ahead, and no farther than the goal is away. False when the step is refused. */
  walk(speed: number, dt: number, goal?: Readonly<Point3>): boolean {
    const { n, forward } = this;
    const length = Math.min(speed * dt, goal ? this.arcTo(goal) : Infinity);
    if (!this.canTraverse(n, this.ahead(length, next))) return false;
    const angle = length / this.radius;
    levelHeading(forward, n, forward).multiplyScalar(Math.cos(angle)).addScaledVector(n, -Math.sin(angle));
    n.copy(next);
    ontoSlope(forward, n, this.terrain.normalAt(n, up));
    return true;
  }
}

/**
 * Tilts a level heading up or down until it lies in a slope. Projecting it would also turn it, at every step on a bank,
 * and the creature would spend its time turning back.
 */
function ontoSlope(level: Vector3, vertical: Vector3, normal: Vector3): Vector3 {
  return level.addScaledVector(vertical, -level.dot(normal) / vertical.dot(normal)).normalize();
}
