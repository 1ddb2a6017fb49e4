import type { GlobeContext } from '../../engine/contracts/world-context';
import { ArcadeGlobeWorld } from './arcade-globe-world';
import type { GlobePage } from './hud/globe-page';

export { ArcadeGlobeWorld };

export async function loadArcadeGlobe(ctx: GlobeContext): Promise<ArcadeGlobeWorld> {
  const page: GlobePage = ctx.supplies.page;
  await page.addStyles('arcade-globe-style', () => import('./hud/globe-panels.css?inline'));
  return new ArcadeGlobeWorld(ctx);
}
