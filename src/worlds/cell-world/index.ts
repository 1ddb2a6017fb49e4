/*
 * Waits for the HUD's styles before building the world, so a failed load rejects and leaves no
 * world behind.
 */
import type { CellWorldContext } from '../../engine/contracts/world-context';
import { CellWorld } from './cell-world';
import { loadHudStyles } from './hud/cell-hud';

export { CellWorld };

export async function loadCellWorld(ctx: CellWorldContext): Promise<CellWorld> {
  await loadHudStyles(ctx.supplies.page);
  return new CellWorld(ctx);
}
