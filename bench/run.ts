import { readdir } from 'node:fs/promises';
import type { Goal, Goals, Reading } from './goal';
import { REACHED } from './reached';
import type { Scene } from './scene';
import { type Timing, timeScene } from './timing';

/** Name some scenes or goals, or a part of their names, to run only those. */
const wanted = process.argv.slice(2);
const isWanted = ({ name }: Scene | Goal): boolean => wanted.length === 0 || wanted.some((part) => name.includes(part));

/** What the files of a folder with this ending export. Adding a file is all that a new world has to do. */
async function exportsOf<Exports>(folder: string, ending: string): Promise<Exports[]> {
  const files = await readdir(new URL(`${folder}/`, import.meta.url));
  const found = files.filter((file) => file.endsWith(ending)).sort();
  return Promise.all(found.map((file) => import(`./${folder}/${file}`)));
}

/** How much worse than what it has reached a figure may get. */
const TOLERANCE = 1.1;

const row = (name: string, ...cells: string[]): void => {
  console.log(name.padEnd(60), ...cells.map((cell) => cell.padStart(9)));
};

const scenes = (await exportsOf<{ scenes: Scene[] }>('scenes', '.scene.ts')).flatMap((file) => file.scenes);
const goals = (await exportsOf<{ goals: Goals }>('goals', '.goal.ts')).flatMap((file) => file.goals(timingsOf));
const timed = new Map<string, Timing[]>();

/** Plays a scene when it is first asked for. */
async function timingsOf(name: string): Promise<Timing[]> {
  const known = timed.get(name);
  if (known) return known;
  const scene = scenes.find((scene) => scene.name === name);
  if (!scene) throw new Error(`There is no scene "${name}"`);
  if (timed.size === 0) row('ms per step', 'median', '95 %', 'worst', 'outcome', 'awake');
  const timings = await timeScene(scene);
  timed.set(name, timings);
  for (const { phase, median, most, worst, outcome, awake, slowestStages } of timings) {
    row(`${name}, ${phase}`, ...[median, most, worst].map((ms) => ms.toFixed(2)), outcome, awake?.toFixed(0) ?? '');
    for (const stage of slowestStages) row(`  ${stage.name}, mean`, stage.mean.toFixed(2), '', stage.worst.toFixed(2));
  }
  return timings;
}

function printReading(goal: string, { what, figure, limit, unit, details = [] }: Reading): void {
  const digits = ['ms', 'kB', 'MB', 'works'].includes(unit) ? 2 : 0;
  const reached = REACHED[goal]?.[what];
  const bar = reached === undefined ? limit : TOLERANCE * reached;
  const wish = reached === undefined ? [] : [`wish ${limit.toFixed(digits)}`];
  row(`  ${what}`, figure.toFixed(digits), bar.toFixed(digits), unit, figure < bar ? 'met' : 'MISSED', ...wish);
  for (const detail of details) console.log(`    ${detail}`);
}

const results: [Goal, Reading[] | string][] = [];
for (const goal of goals.filter(isWanted)) {
  results.push([goal, await goal.measure()]);
}
for (const { name } of scenes.filter(isWanted)) await timingsOf(name);

if (results.length > 0) row('\ngoals'.padEnd(61), 'figure', 'under');
for (const [{ name }, readings] of results) {
  console.log(name);
  if (typeof readings === 'string') console.log(`  NOT MEASURED: ${readings}`);
  else for (const reading of readings) printReading(name, reading);
}
