import type { StageTimer } from '../src/engine/contracts/stage-timer';

/** Something that the game does in every step, set up the same way each time. */
export interface Stage {
  /** Before each timed step, off the clock. */
  prepare?(): void;
  step(): void;
  /** Of the world that is stepped: with them, the bench names the slowest parts of the step. */
  stages?: { timer?: StageTimer };
  /** Bodies that are not asleep: two times can be compared only where these are alike. */
  awake?(): number;
  /** Numbers that tell whether the outcome is still the same: positions, counts. */
  result(): Iterable<number>;
}

/** One row of the table. A scene goes on where its last phase ended. */
interface Phase {
  name: string;
  steps: number;
  /** Steps before the clock starts. */
  skip?: number;
}

export interface Scene {
  name: string;
  phases: readonly Phase[];
  /** Everything random comes from streams with a fixed seed. */
  build(): Stage | Promise<Stage>;
}
