import { Vector3 } from 'three';
import { fromLevel } from '../../../math/attitude';
import { positionRandom } from '../../../math/random-streams';
import type { Point3 } from '../../../math/vectors';

/** An actor's own chances: what one of them draws moves nobody else's. */
export class Dice {
  readonly next: () => number;

  constructor(...place: Parameters<typeof positionRandom>) {
    this.next = positionRandom(...place);
  }

  range(from: number, to: number): number {
    return from + (to - from) * this.next();
  }

  /** The velocity of a piece that flies off: up to so many m/s to each side, and between two speeds upwards. */
  throw(up: Point3, sideways: number, slowest: number, fastest: number): Vector3 {
    const [x, z] = [this.range(-sideways, sideways), this.range(-sideways, sideways)];
    return fromLevel(up, x, this.range(slowest, fastest), z, new Vector3());
  }
}
