import type { Line, Mesh } from 'three';
import type { Point3 } from '../../math/vectors';

export interface ReplayMark {
  /** As long as it can be shown, only another locked mark takes its place. */
  locked?: boolean;
  /** Of the player's tank. */
  death?: boolean;
  /** How far off the camera circles, m: large events don't fit into the usual picture. */
  radius?: number;
  /** Aftermath that is recorded, s. */
  tail?: number;
}

/** Asks the replay to keep what happens at a place. */
export interface ReplayMarks {
  readonly active: boolean;
  mark(position: Point3, options?: ReplayMark): void;
  /** A part of the scenery or of a tank is about to fall: replays of the time before show it in its place. */
  noteFall(mesh: Mesh | Line, isMoving?: boolean): void;
}
