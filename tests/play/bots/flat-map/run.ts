import { FIXED_STEP } from '../../../../src/engine/runtime/frame/frame-state';
import { playableGame, stepGame } from '../../games/playable-game';
import { Bot } from './bot';

/** A run that has been started by its button, with the game's own model files and nobody spared. */
export async function startRun(query: string) {
  const { game, host } = await playableGame(query);
  game.godMode.set(false);
  const bot = new Bot(game);
  const pass = async (seconds: number, beforeStep?: () => void): Promise<void> => {
    for (let time = 0; time < seconds && !game.run.ended; time += FIXED_STEP) {
      beforeStep?.();
      stepGame(game);
      // A tank that has slid into the iceberg's funnel waits for the world below.
      while (game.layers.active === 'loading') await new Promise((resolve) => setTimeout(resolve));
    }
  };
  return {
    game,
    host,
    play: (seconds: number) => pass(seconds, () => bot.update(FIXED_STEP)),
    wait: (seconds: number) => pass(seconds),
  };
}
