import { performance } from 'node:perf_hooks';
import { fnvHash } from '../src/math/hashes';
import type { Scene } from './scene';

/** One phase of a scene in ms per step. */
export interface Timing {
  phase: string;
  median: number;
  /** 95 % of the steps are no slower. */
  most: number;
  worst: number;
  /** Stays the same under a change that only makes the game faster. */
  outcome: string;
}

export async function timeScene(scene: Scene): Promise<Timing[]> {
  // Once without looking, for the compiler: the seconds before the first shot do that in the game.
  await play(scene);
  return play(scene);
}

async function play({ build, phases }: Scene): Promise<Timing[]> {
  const stage = await build();
  return phases.map(({ name, steps, skip = 0 }) => {
    for (let step = 0; step < skip; step++) stage.step();
    const times = Array.from({ length: steps }, () => {
      stage.prepare?.();
      const start = performance.now();
      stage.step();
      return performance.now() - start;
    }).sort((a, b) => a - b);
    const share = (part: number): number => times[Math.floor(part * (steps - 1))] ?? 0;
    const outcome = fnvHash(Float32Array.from(stage.result()));
    return { phase: name, median: share(0.5), most: share(0.95), worst: share(1), outcome };
  });
}
