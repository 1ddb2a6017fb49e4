import { Bomber } from '../../combat/enemies/bomber';
import { BurntWrecks } from '../../combat/enemies/burnt-wrecks';
import { EnemyBanter } from '../../combat/enemies/enemy-banter';
import { EnemyTank } from '../../combat/enemies/enemy-tank';
import type { EnemyWorld } from '../../combat/enemies/enemy-world';
import { createLineOfSight } from '../../combat/enemies/line-of-sight';
import { SupplyCrate, supplyTypes } from '../../combat/enemies/supply-crate';
import { findFreeSpot } from '../../flat-world/sites/free-spot';
import type { FlatGame } from './flat-game';

/** Everybody who comes for the player, and what he may pick up. */
export function composeEnemies(game: FlatGame): void {
  const { host, session, battle, combat, registry, kit, terrain, places, random } = game;
  game.lineOfSight = createLineOfSight(battle);
  game.burntWrecks = new BurntWrecks(battle.scene, registry.wrecks, terrain);
  const enemies: EnemyWorld = {
    battle,
    seed: session.seed,
    moduleEffects: combat.moduleEffects,
    lineOfSight: game.lineOfSight,
    wrecks: game.burntWrecks,
    makeTankRig: game.makeTankRig,
  };
  game.banter = new EnemyBanter(host, session.touchMode);
  game.spawnEnemy = (x, z, tier, skin) => new EnemyTank(enemies, x, z, tier, skin);

  const raid = {
    battle,
    kit,
    forms: host.forms,
    terrain,
    page: host.page,
    rounds: combat.projectiles,
    explosionEffect: game.explosionEffect,
  };
  let raids = 0;
  game.callBomber = () => new Bomber(raid, ++raids);

  game.dropSupplyCrate = () => {
    const { x, z } = game.player.pos;
    const type = supplyTypes[random.int(0, supplyTypes.length - 1)]!;
    const spot = findFreeSpot({ terrain, places, random }, x, z, 70, 4, 0.25);
    if (spot) new SupplyCrate({ battle, ...kit }, spot.x, spot.z, type);
  };
}
