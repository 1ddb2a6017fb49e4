import type { CellPlanetContext } from '../../engine/contracts/world-context';
import { CellPlanetWorld } from './shell/cell-planet-world';
import type { PlanetPage } from './shell/hud/planet-page';

export { CellPlanetWorld };

export async function loadCellPlanet(ctx: CellPlanetContext): Promise<CellPlanetWorld> {
  const page: PlanetPage = ctx.supplies.page;
  await page.addStyles('cell-planet-style', () => import('./shell/hud/planet-hud.css?inline'));
  return new CellPlanetWorld(ctx);
}
