import { fileURLToPath } from 'node:url';
import { chromium, type Page } from 'playwright-core';
import { startHost } from '../../../tests/browser/static-host';
import { findChromium, NO_CHROMIUM } from '../../../tools/browser.mjs';
import { builtGame } from '../../built-game';

/** Files of this folder that run in the page before the game. */
type PageScript =
  'counted-frames' | 'battle-player' | 'linked-programs' | 'graphics-memory' | 'wait-clock' | 'picture-cost';

interface Visit {
  /** Of the page's address. */
  query: string;
  quality: number;
  /** A phone lying on its side, in place of a small window. */
  isPhone?: boolean;
  scripts?: PageScript[];
}

const SMALL_WINDOW = { viewport: { width: 640, height: 360 } };
const PHONE = {
  viewport: { width: 844, height: 390 },
  deviceScaleFactor: 3,
  isMobile: true,
  hasTouch: true,
  userAgent:
    'Mozilla/5.0 (Linux; Android 13) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/130.0.0.0 Mobile Safari/537.36',
};

/** A page whose menu is ready. */
type OpenMenu = (visit: Visit) => Promise<Page>;
/** A page in which the run has started and its world has loaded. Frames come when asked for, and are not drawn. */
export type OpenRun = (visit: Visit) => Promise<Page>;

/** Measures the built game in a browser of its own. Where there is none, a text says so. */
export async function inBrowser<Result>(
  measure: (openRun: OpenRun, openMenu: OpenMenu) => Promise<Result>,
  flags: readonly string[] = [],
): Promise<Result | string> {
  const launch = findChromium();
  if (!launch) return NO_CHROMIUM;
  builtGame();
  const browser = await chromium.launch({ ...launch, args: [...launch.args, ...flags] });
  const host = await startHost(() => false);
  const openMenu: OpenMenu = async ({ query, quality, isPhone = false, scripts = [] }) => {
    // Only the shape of the window decides what is in the picture.
    const page = await browser.newPage({ ...(isPhone ? PHONE : SMALL_WINDOW), serviceWorkers: 'block' });
    page.setDefaultTimeout(120_000);
    for (const script of scripts) {
      await page.addInitScript({ path: fileURLToPath(new URL(`${script}.js`, import.meta.url)) });
    }
    await page.addInitScript(`localStorage.setItem('tank_quality', ${quality})`);
    await page.goto(`${host.address}?${query}`);
    await page.waitForFunction('globalThis.__ready && !startBtn.disabled', null, { polling: 100 });
    return page;
  };
  const openRun: OpenRun = async ({ scripts = [], ...visit }) => {
    const page = await openMenu({ ...visit, scripts: [...scripts, 'counted-frames'] });
    await page.evaluate('startBtn.click()');
    await page.waitForFunction('__tank.getState().started && __tank.worldLayers().active !== "loading"', null, {
      polling: 100,
    });
    return page;
  };
  try {
    return await measure(openRun, openMenu);
  } finally {
    host.close();
    await browser.close();
  }
}
