import type { Goals, Reading } from '../goal';
import { BATTLES } from './browser/battles';
import { inBrowser } from './browser/bench-page';

interface Wait {
  time: number;
  longestTask: number;
  programs: number;
  /** Of the fixed piece of work in the same page, ms. */
  work: number;
}

const WIDE_MAP = 'mode=sandbox&world=wide&seed=7';
// Each limit is a share of the works that the wait took at commit c944575: the median of several runs on a quiet machine.
const LONGEST_TASK = 0.5 * 32;
const FIRST_PICTURE = 0.6 * 43.5;
/** Where each run leads, and in how many works the player is to be there. */
const ENTRIES = [
  { world: 'the cell planet', query: BATTLES.planet.query, limit: 0.5 * 47.5 },
  { world: 'the globe', query: BATTLES.globe.query, limit: 0.7 * 21 },
  { world: 'the cell world', query: BATTLES.cell.query, limit: 0.7 * 8.4 },
  { world: 'the underworld', query: WIDE_MAP, limit: 0.7 * 21.5, way: '__tank.enterUnderworld()' },
];

/** In a browser of its own, as the driver remembers the shaders of every page. `way` leads from the run's start. */
const waitFor = (query: string, enters: boolean, way = ''): Promise<Wait | string> =>
  inBrowser(async (_openRun, openMenu) => {
    const page = await openMenu({ query, quality: 2, scripts: ['wait-clock'] });
    const isOver = () => page.waitForFunction('!isWaiting()', null, { polling: 50 });
    await isOver();
    if (enters) {
      // The menu is read for a while, in which the map's last shaders come.
      await page.waitForTimeout(5000);
      await page.evaluate(way ? `startBtn.click(), beginWait(), void ${way}` : 'beginWait(), startBtn.click()');
      await isOver();
    }
    return page.evaluate<Wait>('lastWait()');
  });

const works = (what: string, time: number, { work }: Wait, limit: number): Reading => ({
  what,
  figure: time / work,
  limit,
  unit: 'works',
});

export const goals: Goals = () => [
  {
    name: 'the wait for the wide map',
    async measure() {
      const wait = await waitFor(WIDE_MAP, false);
      if (typeof wait === 'string') return wait;
      return [
        works('longest blocking task', wait.longestTask, wait, LONGEST_TASK),
        works('from the address to the first whole picture', wait.time, wait, FIRST_PICTURE),
      ];
    },
  },
  ...ENTRIES.map(({ world, query, limit, way }) => ({
    name: `the wait for ${world}`,
    async measure() {
      const wait = await waitFor(query, true, way);
      if (typeof wait === 'string') return wait;
      const programs: Reading = { what: 'shader programs linked', figure: wait.programs, limit: 100, unit: 'programs' };
      return [works('from the way in to the first picture', wait.time, wait, limit), programs];
    },
  })),
];
