import type { Goals, Reading } from '../goal';
import { BATTLES } from './browser/battles';
import { inBrowser, type OpenRun } from './browser/bench-page';

/** The setting QUALITY asks for another level than the highest, which shows the most. */
const QUALITY = Number(process.env.QUALITY ?? 2);

/** A line for each program that linked in the middle of the game: when, and what it is for. */
async function latePrograms(openRun: OpenRun, battle: string, query: string): Promise<string[]> {
  const page = await openRun({ query, quality: QUALITY, scripts: ['battle-player', 'linked-programs'] });
  // Of the set-ups only the boss's draws a frame: the one with the apocalypse's own warm-up.
  await page.evaluate(`startBattle('${battle}').then(() => linkedPrograms.splice(0))`);
  const late: string[] = [];
  for (const sight of await page.evaluate<string[]>('Object.keys(SIGHTS)')) {
    const programs = await page.evaluate<string[]>(`SIGHTS['${sight}'](), linkedPrograms.splice(0)`);
    late.push(...programs.map((program) => `${sight}: ${program}`));
  }
  await page.close();
  return late;
}

export const goals: Goals = () => [
  {
    name: "shader programs that link after a world's loading screen has gone",
    measure: () =>
      inBrowser(async (openRun) => {
        const readings: Reading[] = [];
        for (const [battle, { place, query }] of Object.entries(BATTLES)) {
          const details = await latePrograms(openRun, battle, query);
          readings.push({ what: place, figure: details.length, limit: 1, unit: 'programs', details });
        }
        return readings;
      }),
  },
];
