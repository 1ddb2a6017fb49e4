import type { StageTimer } from '../contracts/stage-timer';

/** Answers "stop" when the rest of the step is void, as when the player has left the world. */
type StepStage = (dt: number) => unknown;

/** One fixed step of a world: its stages in their order, each under a name by which a hitch can be found. */
export class StepStages {
  /** While one is set, every stage is timed. */
  timer?: StageTimer;
  private readonly stages: { name: string; run: StepStage }[];

  /** The order is that of the record's keys. A stage that a map or a mode does not have is left out. */
  constructor(stages: Readonly<Record<string, StepStage | undefined>>) {
    this.stages = Object.entries(stages).flatMap(([name, run]) => (run ? [{ name, run }] : []));
  }

  readonly step = (dt: number): void => {
    const { timer } = this;
    for (const { name, run } of this.stages) {
      const start = timer ? performance.now() : 0;
      const answer = run(dt);
      timer?.(name, performance.now() - start);
      if (answer === 'stop') return;
    }
  };
}
