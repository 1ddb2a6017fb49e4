/*
 * Times battle frames in the browser under a slowed processor and holds each battle's median to
 * its own limit. Every battle gets a fresh page, which is warmed up, slowed, timed and closed in
 * that order.
 */
import { type Goals, ms, type Reading } from '../goal';
import { BATTLES } from './browser/battles';
import { inBrowser, type OpenRun } from './browser/bench-page';

/** Stands in for a phone. */
const SLOWDOWN = 4;
/** Until the scripts are optimised and the first wrecks lie about. */
const WARMING_FRAMES = 600;
const TIMED_FRAMES = 400;
/** ms */
const LIMITS: Record<keyof typeof BATTLES, number> = {
  village: 12,
  globe: 11,
  cell: 9,
  planet: 9,
  foundry: 9,
  boss: 12,
};

async function medianFrame(openRun: OpenRun, battle: string, query: string): Promise<number> {
  const page = await openRun({ query, quality: 0, scripts: ['battle-player'] });
  await page.evaluate(`startBattle('${battle}').then(() => fight(${WARMING_FRAMES}))`);
  const session = await page.context().newCDPSession(page);
  // Set only after the warming, so the 600 frames before run at full speed and just the 400 timed
  // ones are slowed.
  await session.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN });
  const times = await page.evaluate<number[]>(`timeFight(${TIMED_FRAMES})`);
  await page.close();
  // Sorted as numbers, since the default order compares text. 400 >> 1 is 200, the upper of the
  // two middle times.
  return times.sort((a, b) => a - b)[times.length >> 1]!;
}

export const goals: Goals = () => [
  {
    name: `main thread's time for a frame of a battle: low quality, ${SLOWDOWN} times slower, nothing drawn`,
    measure: () =>
      inBrowser(async (openRun) => {
        const readings: Reading[] = [];
        // One battle after another, so that their pages don't compete for the processor.
        for (const battle of Object.keys(LIMITS) as (keyof typeof LIMITS)[]) {
          const { place, query } = BATTLES[battle];
          readings.push(ms(`${place}, median`, await medianFrame(openRun, battle, query), LIMITS[battle]));
        }
        return readings;
      }),
  },
];
