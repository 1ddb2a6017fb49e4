import type { EngineHost } from '../../contracts/engine-host';
import { worldLoaders } from '../layers/world-loaders';
import { composeBattle } from './compose-battle';
import { composeCapture } from './compose-capture';
import { composeControl } from './compose-control';
import { composeDrawer } from './compose-drawer';
import { composeFarShadows, composeGrowth } from './compose-drawn-ground';
import { composeEnemies } from './compose-enemies';
import { composeFeedback } from './compose-feedback';
import { composeFrame } from './compose-frame';
import { composeGround } from './compose-ground';
import { composeHud } from './compose-hud';
import { composeMap } from './compose-map';
import { composeMissions } from './compose-missions';
import { composePlacement, placeFirstTank } from './compose-placement';
import { composeReplay } from './compose-replay';
import { composeRun } from './compose-run';
import { composeSession } from './compose-session';
import { composeSetPieces } from './compose-set-pieces';
import { composeStage } from './compose-stage';
import { composeStep } from './compose-step';
import { composeTravel } from './compose-travel';
import { emptyGame, type FlatGame } from './flat-game';
import { publishGame } from './publish-game';

/**
 * Builds the whole flat game in one pass and shows it behind the menu. The order is part of the game: the map grows
 * from one random stream, and later parts read what earlier ones have placed. `inspect` makes what a developer reaches
 * the finished game through; `loaders` fetch the further worlds.
 */
export function startGame(host: EngineHost, inspect?: (game: FlatGame) => object, loaders = worldLoaders): FlatGame {
  const game = emptyGame(host);
  composeSession(game);
  composeStage(game);
  composeGround(game);

  composeFeedback(game);
  composeRun(game);
  composeBattle(game);
  composeEnemies(game);
  composeDrawer(game);

  composeMap(game);
  composePlacement(game);
  composeSetPieces(game);

  composeControl(game);
  composeMissions(game);
  composeReplay(game);
  placeFirstTank(game);
  composeCapture(game);

  composeHud(game);
  composeTravel(game, loaders);
  composeStep(game);
  composeGrowth(game);
  composeFarShadows(game);
  composeFrame(game);
  publishGame(game, inspect);
  return game;
}
