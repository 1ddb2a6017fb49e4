import { Quaternion, Vector3 } from 'three';
import type { Point3, Rotation } from '../../../math/vectors';

const turn = new Quaternion();

/** The velocities of something that is only ever placed, from its last two poses. */
export class PoseMotion {
  readonly velocity = new Vector3();
  readonly angularVelocity = new Vector3();
  private readonly position = new Vector3();
  private readonly quaternion = new Quaternion();
  private time = Number.NaN;

  /** False for the first pose, and when the clock has not gone on: the velocities then stay as they were. */
  follow(position: Readonly<Point3>, { x, y, z, w }: Readonly<Rotation>, time: number): boolean {
    const dt = time - this.time;
    const hasElapsed = dt > 1e-8;
    if (hasElapsed) {
      this.velocity.subVectors(position, this.position).divideScalar(dt);
      turn.set(x, y, z, w).multiply(this.quaternion.invert());
      const sine = this.angularVelocity.set(turn.x, turn.y, turn.z).length();
      // q and −q are the same turn; the one with w ≥ 0 goes the short way round.
      const angle = 2 * Math.atan2(sine, Math.abs(turn.w)) * (turn.w < 0 ? -1 : 1);
      this.angularVelocity.multiplyScalar(sine > 1e-9 ? angle / (sine * dt) : 0);
    }
    this.position.copy(position);
    this.quaternion.set(x, y, z, w);
    this.time = time;
    return hasElapsed;
  }
}
