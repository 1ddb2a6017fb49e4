import type { KorvantGame } from '../../contracts/korvant-game';
import { KeyboardMouse } from '../control/keyboard-mouse';
import { createPublicGame } from '../control/public-game';
import { type GameStateParts, readGameState } from '../state/game-state';
import { sendShaders } from './compose-drawer';
import type { FlatGame } from './flat-game';
import { bindPageHandlers } from './page-handlers';

/** Opens the finished game to player, page and inspection, and lets its frames run. */
export function publishGame(game: FlatGame, inspect?: (game: FlatGame) => object): void {
  const { host, run } = game;
  game.publicGame = openGame(game);
  new KeyboardMouse({ ...game.controls, game: game.publicGame, lock: game.lock });
  bindPageHandlers({ host, run });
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

function openGame(game: FlatGame): KorvantGame {
  const { session, run, player, input, settings, quality, combat } = game;
  const report = gameReport(game);
  return createPublicGame({
    touchMode: session.touchMode,
    run,
    player,
    input,
    settings,
    quality,
    aim: game.aim,
    gun: game.gun,
    laser: game.laser,
    gear: game.gear,
    view: game.viewControl,
    loadoutControl: game.loadoutControl,
    qualityControl: game.qualityControl,
    godMode: game.godMode,
    tracks: combat.trackDamage,
    replaying: () => game.replays.active,
    openReplay: () => game.replays.open(),
    closeReplay: () => game.replays.close(),
    recover: () => game.recovery.recover(),
    state: () => readGameState(report),
    banter: () => game.banter.state(),
    diagnostics: () => ({
      ...game.journal.state(),
      explosions: combat.explosions.queue.state(),
      obstacles: combat.obstacleTracker.state(),
      fragments: combat.debrisPool.state(),
    }),
  });
}

function gameReport(game: FlatGame): GameStateParts {
  const { session, combat } = game;
  return {
    mode: session.mode,
    selectedWorld: session.selectedWorld,
    contentProfile: session.contentProfile,
    seed: () => session.seed,
    player: game.player,
    loadout: game.loadout,
    input: game.input,
    view: game.view,
    run: game.run,
    score: game.score,
    registry: game.registry,
    terrain: game.terrain,
    soil: game.soil,
    quality: game.quality,
    debris: combat.debrisPool,
    layers: game.layers,
    gear: game.gear,
    crawl: game.crawl,
    laser: game.laser,
    godMode: game.godMode,
    tracks: combat.trackDamage,
    replay: game.replays,
    shotOrbit: game.shotOrbit,
    wave: () => (game.slots.waves ?? game.waves).wave,
    slots: game.slots,
    missions: game.missions.worlds,
    firstMinute: game.firstMinute?.director,
    operation: game.operations?.runner,
  };
}
