import { listMapContracts } from '../../flat-world/sites/map-contracts';
import { MissionWatch } from '../missions/mission-watch';
import { Operations } from '../missions/operations';
import { ContractPanel } from '../missions/panels/contract-panel';
import { MischiefMenu } from '../missions/panels/mischief-menu';
import { CampaignWaves } from '../run/campaign-waves';
import type { FlatGame } from './flat-game';

/** What the player is asked to do in this run, and what he may do besides. */
export function composeMissions(game: FlatGame): void {
  composeWaves(game);
  composeOperation(game);
  composeContracts(game);
  new MischiefMenu(game);
}

function composeWaves(game: FlatGame): void {
  const { run, player, score, feed, sound, random, terrain, registry, arcade } = game;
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
}

/** The chosen operation, and whoever watches over the missions that lead through several worlds. */
function composeOperation(game: FlatGame): void {
  const { host, session, run, player, feed, arcade, places, layers } = game;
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
function composeContracts(game: FlatGame): void {
  const { host, session, feed, arcade, places, registry } = game;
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
    board: game.contracts,
    places,
    arcade,
  });
}
