import { playableGame } from '../../../bench/playable-game';
import { FIXED_STEP } from '../../../src/engine/runtime/frame/frame-state';
import type { FlatGame } from '../../../src/engine/runtime/start/flat-game';
import { CellWorld } from '../../../src/worlds/cell-world';

export const OPERATION = 'mode=operations&operation=cell-stranger&world=classic&seed=7';
export const FREE_RANGE = 'mode=sandbox&world=classic&seed=7';

/** Fixed steps of the whole game, until the time is up, the run has ended or `beforeStep` answers true. */
export function pass(game: FlatGame, seconds: number, beforeStep?: () => unknown): void {
  for (let step = 0; step < Math.round(seconds / FIXED_STEP) && !game.run.ended; step++) {
    if (beforeStep?.() === true) return;
    game.layers.step(FIXED_STEP, game.surfaceStep.step);
  }
}

/** The whole game with the player in the cell world and nobody spared: by its operation, or else from the flat map. */
export async function cellGame(query = OPERATION) {
  const { game, host } = await playableGame(query);
  game.godMode.set(false);
  if (game.layers.active === 'surface') await game.travel.enterCellWorld();
  while (game.layers.active === 'loading') await new Promise((resolve) => setTimeout(resolve));
  const world = game.layers.cell;
  if (!(world instanceof CellWorld)) throw new Error(`The cell world did not load: ${game.layers.state().error}`);
  return { game, host, world };
}
