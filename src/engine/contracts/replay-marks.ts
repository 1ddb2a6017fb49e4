import type { Mesh } from 'three';
import type { Point3 } from '../../math/vectors';

/** Asks the replay to keep what happens at a place. */
export interface ReplayMarks {
  readonly active: boolean;
  mark(position: Point3, options?: { locked?: boolean; tail?: number }): void;
  /** A part of the scenery is about to fall: replays of the time before show it where it is now. */
  noteFall(mesh: Mesh): void;
}
