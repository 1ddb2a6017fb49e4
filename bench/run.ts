import { readdir } from 'node:fs/promises';
import { performance } from 'node:perf_hooks';
import { fileURLToPath } from 'node:url';
import { fnvHash } from '../src/math/hashes';
import type { Scene, Stage } from './scene';

/** Every file in `scenes/` that ends in ".scene.ts" exports a list of scenes. Name some of them to run only those. */
const folder = fileURLToPath(new URL('scenes/', import.meta.url));

async function findScenes(wanted: readonly string[]): Promise<Scene[]> {
  const files = (await readdir(folder)).filter((file) => file.endsWith('.scene.ts')).sort();
  const lists = await Promise.all(files.map((file) => import(`./scenes/${file}`) as Promise<{ scenes: Scene[] }>));
  const scenes = lists.flatMap((list) => list.scenes);
  return wanted.length === 0 ? scenes : scenes.filter(({ name }) => wanted.some((part) => name.includes(part)));
}

function timeSteps(stage: Stage, steps: number): number[] {
  return Array.from({ length: steps }, () => {
    const start = performance.now();
    stage.step();
    return performance.now() - start;
  }).sort((a, b) => a - b);
}

const milliseconds = (value: number): string => value.toFixed(2).padStart(8);
const row = (name: string, ...cells: string[]): void => console.log(name.padEnd(52), ...cells);

row('ms per step', '  median', '    95 %', '   worst', '  outcome');
for (const scene of await findScenes(process.argv.slice(2))) {
  const stage = await scene.build();
  for (const { name, steps, skip = 0 } of scene.phases) {
    for (let step = 0; step < skip; step++) stage.step();
    const times = timeSteps(stage, steps);
    const share = (part: number): string => milliseconds(times[Math.floor(part * (steps - 1))] ?? 0);
    row(`${scene.name}, ${name}`, share(0.5), share(0.95), share(1), ` ${fnvHash(Float32Array.from(stage.result()))}`);
  }
}
