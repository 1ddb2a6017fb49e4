import { fileURLToPath } from 'node:url';
import { type Browser, chromium } from 'playwright-core';
import { startHost } from '../../tests/browser/static-host';
import { chromiumArguments, findChromium } from '../../tools/browser.mjs';
import { builtGame } from '../built-game';
import type { Goal, Reading } from '../goal';

const LEVELS = [
  { name: 'low', limit: 200 },
  { name: 'middle', limit: 400 },
  { name: 'high', limit: 700 },
];
/** Map codes from 1 on; the setting MAP_CODES asks for more or fewer. */
const CODES = Number(process.env.MAP_CODES ?? 4);
/** The tank lands, the camera comes to rest behind it, and the ground's tiles are cut. */
const SETTLING_FRAMES = 45;
/** One round of the culling. */
const COUNTED_FRAMES = 12;

/** For each quality level. */
async function callsAtStart(browser: Browser, address: string): Promise<number[]> {
  // Only the shape of the window decides what is in the picture.
  const page = await browser.newPage({ viewport: { width: 640, height: 360 }, serviceWorkers: 'block' });
  page.setDefaultTimeout(120_000);
  await page.addInitScript({ path: fileURLToPath(new URL('counted-frames.js', import.meta.url)) });
  await page.goto(address);
  await page.waitForFunction('globalThis.__ready && !startBtn.disabled', null, { polling: 100 });
  await page.evaluate('startBtn.click()');
  const calls: number[] = [];
  for (const level of LEVELS.keys()) {
    await page.evaluate(`KorvantGame.quality(${level}); countFrames(${SETTLING_FRAMES})`);
    calls.push(await page.evaluate<number>(`countFrames(${COUNTED_FRAMES})`));
  }
  await page.close();
  return calls;
}

async function readingsOf(world: string, browser: Browser, address: string): Promise<Reading[]> {
  const maps: number[][] = [];
  for (let code = 1; code <= CODES; code++) {
    maps.push(await callsAtStart(browser, `${address}?mode=sandbox&world=${world}&seed=${code}`));
  }
  return LEVELS.map(({ name, limit }, level) => {
    const calls = maps.map((map) => map[level] ?? 0);
    const figure = Math.max(...calls);
    const what = `${world} map, ${name}: from ${Math.min(...calls)}, most on code ${calls.indexOf(figure) + 1}`;
    return { what, figure, limit, unit: 'calls' };
  });
}

export const drawCallGoal: Goal = {
  name: `draw calls at the start point, map codes 1 to ${CODES}`,
  async measure() {
    const executablePath = findChromium();
    if (!executablePath) return 'no Chromium found; install the package "chromium" or set CHROMIUM to its path';
    builtGame();
    const browser = await chromium.launch({ executablePath, args: chromiumArguments });
    const host = await startHost(() => false);
    try {
      return [
        ...(await readingsOf('classic', browser, host.address)),
        ...(await readingsOf('wide', browser, host.address)),
      ];
    } finally {
      host.close();
      await browser.close();
    }
  },
};
