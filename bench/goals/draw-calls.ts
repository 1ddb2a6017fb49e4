import { fileURLToPath } from 'node:url';
import { type Browser, chromium } from 'playwright-core';
import { startHost } from '../../tests/browser/static-host';
import { findChromium, NO_CHROMIUM } from '../../tools/browser.mjs';
import { builtGame } from '../built-game';
import type { Goal, Reading } from '../goal';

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
async function callsAtStart(browser: Browser, address: string, then: string): Promise<number[]> {
  // Only the shape of the window decides what is in the picture.
  const page = await browser.newPage({ viewport: { width: 640, height: 360 }, serviceWorkers: 'block' });
  page.setDefaultTimeout(120_000);
  await page.addInitScript({ path: fileURLToPath(new URL('counted-frames.js', import.meta.url)) });
  await page.goto(address);
  await page.waitForFunction('globalThis.__ready && !startBtn.disabled', null, { polling: 100 });
  await page.evaluate('startBtn.click()');
  await page.waitForFunction('countFrames(1), __tank.worldLayers().active !== "loading"', null, { polling: 100 });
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
    async measure() {
      const launch = findChromium();
      if (!launch) return NO_CHROMIUM;
      builtGame();
      const browser = await chromium.launch(launch);
      const host = await startHost(() => false);
      try {
        const starts: number[][] = [];
        for (const query of queries) starts.push(await callsAtStart(browser, `${host.address}?${query}`, then));
        return readingsOf(starts, queries, lowLimit);
      } finally {
        host.close();
        await browser.close();
      }
    },
  };
}

function readingsOf(starts: readonly number[][], queries: readonly string[], lowLimit?: number): Reading[] {
  return LEVELS.map(({ name, limit }, level) => {
    const calls = starts.map((start) => start[level]!);
    const figure = Math.max(...calls);
    const what = `${name}: from ${Math.min(...calls)}, most at ${queries[calls.indexOf(figure)]}`;
    return { what, figure, limit: level === 0 ? (lowLimit ?? limit) : limit, unit: 'calls' };
  });
}
