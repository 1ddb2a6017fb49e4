import type { CDPSession } from 'playwright-core';
import { BATTLES } from './goals/browser/battles';
import { inBrowser } from './goals/browser/bench-page';

/** Until the scripts are optimised and the first wrecks lie about. */
const WARMING_FRAMES = 600;
const ROUNDS = 120;
/** Short turns: the battle goes on, and all settings have to meet the same of it. */
const FRAMES = 12;
/** The dearest ones of a turn are shots, explosions and garbage, and would hide the rest. */
const COUNTED_FRAMES = 10;
/**
 * What a change of the setting itself costs, and up to so many more: at an even pace, the battle's regular shots would
 * always fall into the turns of the same setting.
 */
const UNTIMED_FRAMES = { least: 3, more: 8 };
const UNCAPPED = ['--disable-frame-rate-limit', '--disable-gpu-vsync'];

const [battle = '', ...settings] = process.argv.slice(2);
if (!(battle in BATTLES) || settings.length < 2) {
  throw new Error(`Usage: npm run compare -- ${Object.keys(BATTLES).join('|')} "trial = false" "trial = true" …`);
}

/** All of a frame, and of that the browser's own part: style, layout, paint and layers. */
const PARTS = ['whole', 'browser'] as const;
/** ms */
type Times = Record<(typeof PARTS)[number], number>;

const sorted = (values: readonly number[]): number[] => values.toSorted((a, b) => a - b);
const median = (values: readonly number[]): number => sorted(values)[values.length >> 1]!;

/** The main thread's processor time so far: unlike the clock's, it doesn't count what others do meanwhile. */
async function processorTime(session: CDPSession): Promise<Times> {
  const { metrics } = await session.send('Performance.getMetrics');
  const time = (wanted: string): number => 1000 * metrics.find(({ name }) => name === wanted)!.value;
  return { whole: time('TaskDuration'), browser: time('TaskDuration') - time('ScriptDuration') };
}

/** For each setting, the mean frame of every round. */
const measured = await inBrowser(async (openRun) => {
  const { query } = BATTLES[battle as keyof typeof BATTLES];
  const page = await openRun({ query, quality: 0, scripts: ['battle-player'] });
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  await page.evaluate(`startBattle('${battle}').then(() => fight(${WARMING_FRAMES}))`);

  async function takeTurn(setting: string): Promise<Times> {
    const untimed = UNTIMED_FRAMES.least + Math.round(UNTIMED_FRAMES.more * Math.random());
    await page.evaluate(`${setting}; timeFight(${untimed})`);
    const frames: Times[] = [];
    let start = await processorTime(session);
    while (frames.length < FRAMES) {
      await page.evaluate('timeFight(1)');
      const end = await processorTime(session);
      frames.push({ whole: end.whole - start.whole, browser: end.browser - start.browser });
      start = end;
    }
    const mean = (part: keyof Times): number =>
      sorted(frames.map((frame) => frame[part]))
        .slice(0, COUNTED_FRAMES)
        .reduce((sum, time) => sum + time / COUNTED_FRAMES, 0);
    return { whole: mean('whole'), browser: mean('browser') };
  }

  const turns: Times[][] = settings.map(() => []);
  for (let round = 0; round < ROUNDS; round++) {
    // Whoever comes first in one round comes last in the next.
    const order = round % 2 === 0 ? [...settings.keys()] : [...settings.keys()].reverse();
    for (const index of order) turns[index]!.push(await takeTurn(settings[index]!));
  }
  return turns;
}, UNCAPPED);
if (typeof measured === 'string') throw new Error(measured);

const [first, ...others] = measured as [Times[], ...Times[][]];
for (const part of PARTS) {
  const usual = median(first.map((times) => times[part]));
  console.log(`${part}: ${usual.toFixed(2)} ms with ${settings[0]}`);
  for (const [index, turns] of others.entries()) {
    const shares = sorted(turns.map((times, round) => (100 * (times[part] - first[round]![part])) / usual));
    // The true median lies between the other two 19 times out of 20.
    const reach = Math.sqrt(shares.length);
    const [least, most] = [-reach, reach].map((ranks) => shares[Math.round((shares.length + ranks) / 2)]!.toFixed(1));
    console.log(`  ${median(shares).toFixed(1)} % (${least} to ${most}) with ${settings[index + 1]}`);
  }
}
