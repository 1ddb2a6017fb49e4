import { readdir } from 'node:fs/promises';
import { performance } from 'node:perf_hooks';
import { fileURLToPath } from 'node:url';
import { fnvHash } from '../src/math/hashes';
import type { Scene } from './scene';

/** Every file in `scenes/` that ends in ".scene.ts" exports a list of scenes. Name some of them to run only those. */
const folder = fileURLToPath(new URL('scenes/', import.meta.url));

async function findScenes(wanted: readonly string[]): Promise<Scene[]> {
  const files = (await readdir(folder)).filter((file) => file.endsWith('.scene.ts')).sort();
  const lists = await Promise.all(files.map((file) => import(`./scenes/${file}`) as Promise<{ scenes: Scene[] }>));
  const scenes = lists.flatMap((list) => list.scenes);
  return wanted.length === 0 ? scenes : scenes.filter(({ name }) => wanted.some((part) => name.includes(part)));
}

/** Sorted times of each phase in ms, and the outcome at its end. */
async function play({ build, phases }: Scene): Promise<{ phase: string; times: number[]; outcome: string }[]> {
  const stage = await build();
  return phases.map(({ name, steps, skip = 0 }) => {
    for (let step = 0; step < skip; step++) stage.step();
    const times = Array.from({ length: steps }, () => {
      const start = performance.now();
      stage.step();
      return performance.now() - start;
    });
    return { phase: name, times: times.sort((a, b) => a - b), outcome: fnvHash(Float32Array.from(stage.result())) };
  });
}

const row = (name: string, ...cells: string[]): void => {
  console.log(name.padEnd(48), ...cells.map((cell) => cell.padStart(9)));
};

row('ms per step', 'median', '95 %', 'worst', 'outcome');
for (const scene of await findScenes(process.argv.slice(2))) {
  // Once without looking, for the compiler: the seconds before the first shot do that in the game.
  await play(scene);
  for (const { phase, times, outcome } of await play(scene)) {
    const share = (part: number): string => (times[Math.floor(part * (times.length - 1))] ?? 0).toFixed(2);
    row(`${scene.name}, ${phase}`, share(0.5), share(0.95), share(1), outcome);
  }
}
