import type { EngineHost } from '../../contracts/engine-host';
import { KeyboardMouse } from '../control/keyboard-mouse';
import { createPublicGame } from '../control/public-game';
import { GameHud } from '../hud/game-hud';
import { Minimap } from '../hud/minimap';
import { readGameState } from '../state/game-state';
import { recordLine } from '../state/record-line';
import { composeBattle, composeContexts, composeFeedback } from './compose-battle';
import { composeCapture } from './compose-capture';
import { composeControl } from './compose-control';
import { composeAirship, composeCoop } from './compose-coop';
import { composeEnemies } from './compose-enemies';
import { composeDrawnGround, composeFrame, composeMeadow } from './compose-frame';
import { composeGate } from './compose-gate';
import { composeGround } from './compose-ground';
import { composeBoundary, composeFinalGround, composePopulation, composeScenery, placeFirstTank } from './compose-map';
import {
  composeContracts,
  composeMischief,
  composeMissions,
  composePlacement,
  composeReplay,
  composeRun,
} from './compose-run';
import { composeSession } from './compose-session';
import { composeMountainSlide, composeSetPieces, composeYard } from './compose-set-pieces';
import { composeStage } from './compose-stage';
import { composeStep } from './compose-step';
import { composeTravel } from './compose-travel';
import { emptyGame, type FlatGame } from './flat-game';
import { bindPageHandlers } from './page-handlers';

/**
 * Builds the whole flat game in one pass and shows it behind the menu. The order is part of the game: the map grows
 * from one random stream, and later parts read what earlier ones have placed. `inspect` makes what a developer reaches
 * the finished game through.
 */
export function startGame(host: EngineHost, inspect?: (game: FlatGame) => object): FlatGame {
  const game = emptyGame(host);
  composeSession(game);
  composeStage(game);
  composeGround(game);
  composeFeedback(game);
  composeRun(game);
  composeBattle(game);
  composeContexts(game);
  composeEnemies(game);
  composePlacement(game);
  composePopulation(game);
  composeCoop(game);
  composeBoundary(game);
  composeAirship(game);
  composeGate(game);
  composeFinalGround(game);
  composeScenery(game);
  composeDrawnGround(game);
  composeYard(game);
  game.placement.homeSpawn.copy(game.places.start);
  game.physics.createTank(game.player.pos, game.loadout.spec);
  composeSetPieces(game);
  composeControl(game);
  composeMissions(game);
  composeReplay(game);
  composeContracts(game);
  composeMischief(game);
  composeMountainSlide(game);
  game.physics.regions.enable([game.player.pos], { radius: game.session.touchMode ? 115 : 165 });
  placeFirstTank(game);
  composeCapture(game);
  composeHud(game);
  composeTravel(game);
  composeStep(game);
  composeMeadow(game);
  composeFrame(game);
  publish(game, inspect);
  return game;
}

function composeHud(game: FlatGame): void {
  const { host, session, player, registry, terrain, places, noise } = game;
  const minimap = new Minimap({
    host,
    land: {
      terrain,
      profile: session.contentProfile,
      noise: (x, z) => noise.at(x, z),
      railRoute: terrain.railRoute,
      railX: -92,
    },
    player,
    entities: registry.entities,
    places,
    arcadeMarkers: () => game.arcade.markers(),
    contract: () => game.contractPanel.chosen?.entity.pos,
    currentWorld: () => game.layers.current,
  });
  game.hud = new GameHud(host, player, game.score, minimap);
  host.page.text('record', recordLine(host.storage, session.selectedWorld.id, game.operations?.runner.item.id));
}

function publish(game: FlatGame, inspect?: (game: FlatGame) => object): void {
  const { host, session, player, run, input, view, layers, combat, quality, settings, shotOrbit } = game;
  const replaying = (): boolean => game.flatReplay.active;
  game.shadows.add(player.t.g, 5.6, 8.4, 0, () => player.alive);
  combat.playerDamage.watchCrashes(game.physics.tank as NonNullable<typeof game.physics.tank>);
  const state = () =>
    readGameState({
      ...game,
      mode: session.mode,
      selectedWorld: session.selectedWorld,
      contentProfile: session.contentProfile,
      seed: () => session.seed,
      debris: combat.debrisPool,
      tracks: combat.trackDamage,
      wave: () => game.waves.wave,
      airlift: () => game.helicopter.airlift,
      missions: game.missions.panel,
      firstMinute: game.firstMinute?.director,
      operation: game.operations?.runner,
    });
  game.publicGame = createPublicGame({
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
    replaying,
    openReplay: () => game.flatReplay.open(),
    closeReplay: () => game.flatReplay.close(),
    recover: () => game.recovery.recover(),
    state,
    banter: () => game.banter.state(),
    diagnostics: () => ({
      ...game.journal.state(),
      explosions: combat.explosions.queue.state(),
      obstacles: combat.obstacleTracker.state(),
      fragments: combat.debrisPool.state(),
    }),
  });
  new KeyboardMouse({
    events: host.events,
    canvas: host.canvas,
    page: host.page,
    game: game.publicGame,
    input,
    view,
    run,
    player,
    layers,
    lock: game.lock,
    sound: game.sound,
    shotOrbit,
    airlift: () => game.helicopter.airlift,
    replaying,
  });
  bindPageHandlers({ host, run });
  host.publish('KorvantGame', game.publicGame);
  game.godMode.set(host.config.godMode === true);
  game.qualityControl.apply();
  // Also what is still hidden: flashes, smoke and the beam would else hold the picture up when they are first seen.
  game.stage.renderer.compile(game.stage.scene, game.stage.camera);
  game.frameLoop.start();
  game.ready = true;
  if (inspect) host.publish('__tank', inspect(game));
  host.publish('__ready', true);
  host.send('korvant:ready');
}
