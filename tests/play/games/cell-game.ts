import { CellWorld } from '../../../src/worlds/cell-world';
import { playableGame } from './playable-game';

export const OPERATION = 'mode=operations&operation=cell-stranger&world=classic&seed=7';
export const FREE_RANGE = 'mode=sandbox&world=classic&seed=7';

/** The whole game with the player in the cell world and nobody spared: by its operation, or else from the flat map. */
export async function cellGame(query = OPERATION) {
  const { game, host } = await playableGame(query);
  game.godMode.set(false);
  if (game.layers.active === 'surface') await game.travel.enterCellWorld();
  const world = game.layers.cell;
  if (!(world instanceof CellWorld)) throw new Error(`The cell world did not load: ${game.layers.state().error}`);
  return { game, host, world };
}
