import type { Goal, Reading } from '../goal';
import { inBrowser, type OpenRun } from './browser/bench-page';

const LEVELS = [
  { name: 'low', limit: 200 },
  { name: 'middle', limit: 400 },
  { name: 'high', limit: 700 },
];
/** The tank lands, the camera comes to rest behind it, and the ground's tiles are cut. */
const SETTLING_FRAMES = 45;
/** One round of the culling. */
const COUNTED_FRAMES = 12;

/** For each quality level. */
async function callsAtStart(openRun: OpenRun, query: string, then: string): Promise<number[]> {
  const page = await openRun({ query, quality: 2, scripts: ['battle-player'] });
  await page.evaluate(then);
  const calls: number[] = [];
  for (const level of LEVELS.keys()) {
    await page.evaluate(`KorvantGame.quality(${level}); countFrames(${SETTLING_FRAMES})`);
    calls.push(await page.evaluate<number>(`countFrames(${COUNTED_FRAMES})`));
  }
  await page.close();
  return calls;
}

/**
 * The most draw calls, at each quality level, of the starts that these queries of the page's address lead to. The page
 * runs the script `then` after each start.
 */
export function drawCallGoal(place: string, queries: readonly string[], lowLimit?: number, then = '0'): Goal {
  return {
    name: `draw calls at the start of ${place}`,
    measure: () =>
      inBrowser(async (openRun) => {
        const starts: number[][] = [];
        for (const query of queries) starts.push(await callsAtStart(openRun, query, then));
        return readingsOf(starts, queries, lowLimit);
      }),
  };
}

function readingsOf(starts: readonly number[][], queries: readonly string[], lowLimit?: number): Reading[] {
  return LEVELS.map(({ name, limit }, level) => {
    const calls = starts.map((start) => start[level]!);
    const figure = Math.max(...calls);
    const details = [`from ${Math.min(...calls)}, most at ${queries[calls.indexOf(figure)]}`];
    return { what: name, figure, limit: level === 0 ? (lowLimit ?? limit) : limit, unit: 'calls', details };
  });
}
