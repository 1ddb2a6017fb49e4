import { performance } from 'node:perf_hooks';
import { fnvHash } from '../src/math/hashes';
import type { Scene } from './scene';

/** One named stage of a world's step, in ms per step. */
interface StageTiming {
  name: string;
  mean: number;
  worst: number;
}

/** One phase of a scene in ms per step. */
export interface Timing {
  phase: string;
  median: number;
  /** 95 % of the steps are no slower. */
  most: number;
  worst: number;
  /** Bodies awake, as the mean of the timed steps; absent for a scene that doesn't count them. */
  awake?: number;
  /** Stays the same under a change that only makes the game faster. */
  outcome: string;
  /** Those that cost most, and those that hitch worst. Empty for a scene that tells no stages. */
  slowestStages: StageTiming[];
}

/** So many by their mean, and as many by their worst step. */
const NAMED_STAGES = 4;

export async function timeScene(scene: Scene): Promise<Timing[]> {
  // Once without looking, for the compiler: the seconds before the first shot do that in the game.
  await play(scene);
  return play(scene);
}

async function play({ build, phases }: Scene): Promise<Timing[]> {
  const stage = await build();
  return phases.map(({ name, steps, skip = 0 }) => {
    for (let step = 0; step < skip; step++) stage.step();
    const stages = new Map<string, StageTiming>();
    if (stage.stages) stage.stages.timer = (name, ms) => count(stages, name, ms, steps);
    let awakeSum = 0;
    const times = Array.from({ length: steps }, () => {
      stage.prepare?.();
      awakeSum += stage.awake?.() ?? 0;
      const start = performance.now();
      stage.step();
      return performance.now() - start;
    }).sort((a, b) => a - b);
    if (stage.stages) stage.stages.timer = undefined;
    const share = (part: number): number => times[Math.floor(part * (steps - 1))] ?? 0;
    const outcome = fnvHash(Float32Array.from(stage.result()));
    const slowestStages = slowest([...stages.values()]);
    const awake = stage.awake && awakeSum / steps;
    return { phase: name, median: share(0.5), most: share(0.95), worst: share(1), awake, outcome, slowestStages };
  });
}

function count(stages: Map<string, StageTiming>, name: string, ms: number, steps: number): void {
  const timing = stages.get(name) ?? { name, mean: 0, worst: 0 };
  stages.set(name, timing);
  timing.mean += ms / steps;
  timing.worst = Math.max(timing.worst, ms);
}

function slowest(stages: readonly StageTiming[]): StageTiming[] {
  const first = (key: 'mean' | 'worst') => stages.toSorted((a, b) => b[key] - a[key]).slice(0, NAMED_STAGES);
  return [...new Set([...first('mean'), ...first('worst')])];
}
