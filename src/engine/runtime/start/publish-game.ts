import { KeyboardMouse } from '../control/keyboard-mouse';
import { createPublicGame } from '../control/public-game';
import { sendShaders } from './compose-drawer';
import type { FlatGame } from './flat-game';
import { bindPageHandlers } from './page-handlers';

/** Opens the finished game to player, page and inspection, and lets its frames run. */
export function publishGame(game: FlatGame, inspect?: (game: FlatGame) => object): void {
  const { host } = game;
  game.publicGame = createPublicGame(game);
  new KeyboardMouse(game);
  bindPageHandlers(game);
  host.publish('KorvantGame', game.publicGame);
  game.godMode.set(host.config.godMode === true);
  game.qualityControl.apply();
  sendShaders(game);
  game.frameLoop.start();
  game.ready = true;
  if (inspect) host.publish('__tank', inspect(game));
  host.publish('__ready', true);
  host.send('korvant:ready');
}
