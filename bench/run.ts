import { readdir } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import type { Goal, Reading } from './goal';
import { downloadGoal } from './goals/download';
import { drawCallGoal } from './goals/draw-calls';
import { garbageGoal } from './goals/garbage';
import { timeGoals } from './goals/times';
import type { Scene } from './scene';
import { type Timing, timeScene } from './timing';

/** Name some scenes or goals, or a part of their names, to run only those. */
const wanted = process.argv.slice(2);
const isWanted = ({ name }: Scene | Goal): boolean => wanted.length === 0 || wanted.some((part) => name.includes(part));

/** Every file in `scenes/` that ends in ".scene.ts" exports a list of scenes. */
async function findScenes(): Promise<Scene[]> {
  const folder = fileURLToPath(new URL('scenes/', import.meta.url));
  const files = (await readdir(folder)).filter((file) => file.endsWith('.scene.ts')).sort();
  const lists = await Promise.all(files.map((file) => import(`./scenes/${file}`) as Promise<{ scenes: Scene[] }>));
  return lists.flatMap((list) => list.scenes);
}

const row = (name: string, ...cells: string[]): void => {
  console.log(name.padEnd(60), ...cells.map((cell) => cell.padStart(9)));
};

const scenes = await findScenes();
const timed = new Map<string, Timing[]>();

/** Plays a scene when it is first asked for. */
async function timingsOf(name: string): Promise<Timing[]> {
  const known = timed.get(name);
  if (known) return known;
  const scene = scenes.find((scene) => scene.name === name);
  if (!scene) throw new Error(`There is no scene "${name}"`);
  if (timed.size === 0) row('ms per step', 'median', '95 %', 'worst', 'outcome');
  const timings = await timeScene(scene);
  timed.set(name, timings);
  for (const { phase, median, most, worst, outcome } of timings) {
    row(`${name}, ${phase}`, ...[median, most, worst].map((ms) => ms.toFixed(2)), outcome);
  }
  return timings;
}

function printReading({ what, figure, limit, unit }: Reading): void {
  const digits = unit === 'calls' ? 0 : 2;
  row(`  ${what}`, figure.toFixed(digits), limit.toFixed(digits), unit, figure < limit ? 'met' : 'MISSED');
}

const results: [Goal, Reading[] | string][] = [];
for (const goal of [...timeGoals(timingsOf), garbageGoal, drawCallGoal, downloadGoal].filter(isWanted)) {
  results.push([goal, await goal.measure()]);
}
for (const { name } of scenes.filter(isWanted)) await timingsOf(name);

if (results.length > 0) row('\ngoals'.padEnd(61), 'figure', 'under');
for (const [{ name }, readings] of results) {
  console.log(name);
  if (typeof readings === 'string') console.log(`  NOT MEASURED: ${readings}`);
  else readings.forEach(printReading);
}
