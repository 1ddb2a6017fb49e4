import type { GlobeContext } from '../../engine/contracts/world-context';
import { ArcadeGlobeWorld } from './arcade-globe-world';
import type { GlobePage } from './hud/globe-page';

export { ArcadeGlobeWorld };

/** ms */
const LOADING_PAUSE = 50;

export async function loadArcadeGlobe(ctx: GlobeContext): Promise<ArcadeGlobeWorld> {
  const page: GlobePage = ctx.supplies.page;
  await page.addStyles('arcade-globe-style', () => import('./hud/globe-panels.css?inline'));
  // Building is one long block: a page gets the time to show that it is loading.
  if (page.element('hud')) await new Promise<void>((resolve) => ctx.supplies.after(LOADING_PAUSE, resolve));
  return new ArcadeGlobeWorld(ctx);
}
