import { ContractPanel } from '../../flat-world/sites/contract-panel';
import { listMapContracts } from '../../flat-world/sites/map-contracts';
import { findTankStart } from '../../flat-world/sites/safe-tank-start';
import { MischiefMenu } from '../missions/mischief-menu';
import { MissionWatch } from '../missions/mission-watch';
import { Operations } from '../missions/operations';
import { FlatReplay } from '../replay/flat-replay';
import { CampaignWaves } from '../run/campaign-waves';
import { RunLifecycle } from '../run/run-lifecycle';
import { TankPlacement } from '../run/tank-placement';
import { TankRecovery } from '../run/tank-recovery';
import { blowUpTank } from '../run/tank-wreck';
import type { FlatGame } from './flat-game';

/** Beginning, pause and end of the run; combat and controls read its flags. */
export function composeRun(game: FlatGame): void {
  const { host, session, score, feed, protection, sound, physics, layers } = game;
  game.run = new RunLifecycle({
    mode: session.mode,
    map: session.selectedWorld.id,
    seed: () => session.seed,
    host,
    get player() {
      return game.player;
    },
    score,
    feed,
    protection,
    sound,
    volume: () => game.settings.vol / 100,
    resetInput: () => game.resetInput(),
    lockPointer: () => game.lock.request(),
    unlockPointer: () => game.lock.release(),
    replayActive: () => game.flatReplay.active,
    replay: game.replay,
    surfacePhysics: physics,
    currentWorld: () => layers.current,
    enterGlobe: () => void game.travel.enterArcadeGlobe(),
    isOnSurface: () => layers.active === 'surface',
    beginOperation: () => game.operations?.start(),
    operation: () => game.operations?.runner,
    blowUpTank: () => blowUpTank({ ...game.battle, physics }),
    wave: () => game.waves.wave,
    arcade: () => game.arcade.counters,
    tasksDone: () => game.yardTasks?.completed.length ?? 0,
    tracksDamaged: () => game.combat.trackDamage.state().damaged,
  });
}

/** Where the tank is put down and how it is brought back. */
export function composePlacement(game: FlatGame): void {
  const { terrain, places, registry, physics, player, protection, feed, run, layers } = game;
  game.placement = new TankPlacement({
    terrain,
    places,
    landmarks: places.landmarks,
    enemyTanks: registry.enemyTanks,
    physics,
    player,
    protection,
    findStart: findTankStart,
  });
  game.recovery = new TankRecovery({
    run,
    terrain,
    places,
    physics,
    player,
    placement: game.placement,
    feed,
    replayActive: () => game.flatReplay.active,
    currentWorld: () => layers.current,
    airlift: () => game.helicopter.airlift,
    resetInput: () => game.resetInput(),
  });
}

/** What the player is asked to do in this run. */
export function composeMissions(game: FlatGame): void {
  const { host, session, run, player, score, feed, sound, random, terrain, registry, arcade, places, layers } = game;
  game.waves = new CampaignWaves({
    run,
    player,
    score,
    feed,
    sound,
    random,
    ground: terrain,
    enemyTanks: registry.enemyTanks,
    arcade,
    spawnEnemy: (x, z, tier) => game.spawnEnemy(x, z, tier),
    callBomber: () => game.callBomber(),
    dropSupplyCrate: () => game.dropSupplyCrate(),
  });
  game.operations =
    session.mode === 'operations'
      ? new Operations({
          id: host.config.operation,
          page: host.page,
          player,
          feed,
          run,
          placement: game.placement,
          layers,
          replay: game.replay,
          arcade,
          places,
          firstMinute: game.firstMinute,
          pocketPort: game.pocketPort,
          frontierPort: game.frontierPort,
          coop: game.coop,
          gate: game.gate,
          descentApproach: game.descentApproach,
          apocalypse: () => game.apocalypse.current,
          explode: game.battle.explode,
          aimTurretAt: (point) => game.aim.aimTurretAt(point),
          enterCellWorld: () => game.travel.enterCellWorld(),
          enterCellPlanet: () => game.travel.enterCellPlanet(),
        })
      : undefined;
  game.missions = new MissionWatch({
    host,
    player,
    feed,
    run,
    layers,
    operations: game.operations,
    story: {
      gate: () => game.gate?.site,
      dish: () => places.site('bigdish'),
      boss: () => game.apocalypse.current?.boss,
    },
  });
}

/** What the demolition bureau pays for; the map must be complete. */
export function composeContracts(game: FlatGame): void {
  const { host, session, player, run, feed, arcade, places, registry } = game;
  game.contracts = listMapContracts(
    {
      landmarks: places.landmarks,
      entities: registry.entities,
      guards: places.guards,
      sites: places.sites,
      train: () => arcade.train,
    },
    { reward: (points, text) => feed.reward(points, text), announce: (text) => feed.message(text) },
  );
  game.contractPanel = new ContractPanel({
    page: host.page,
    mode: session.mode,
    profile: session.contentProfile,
    board: game.contracts,
    places,
    arcade,
    player,
    run,
  });
}

export function composeMischief(game: FlatGame): void {
  const { host, session, layers, places, arcade, feed } = game;
  new MischiefMenu({
    page: host.page,
    mode: session.mode,
    layers,
    places,
    arcade,
    feed,
    callBomber: () => game.callBomber(),
  });
}

export function composeReplay(game: FlatGame): void {
  const { host, stage, tiles, microdetails } = game;
  game.flatReplay = new FlatReplay({
    page: host.page,
    recorder: game.replay,
    run: game.run,
    layers: game.layers,
    scene: {
      scene: stage.scene,
      sun: stage.sun,
      land: () => [...tiles.tiles.map((tile) => tile.mesh), game.waterPlane, microdetails.mesh, game.meadow.mesh],
      forest: () => [...game.trees.snapshot(), ...game.props.snapshot()],
    },
    resetInput: () => game.resetInput(),
    lockPointer: () => game.lock.request(),
    unlockPointer: () => game.lock.release(),
  });
}
