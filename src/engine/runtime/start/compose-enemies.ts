import { BurntWrecks } from '../../combat/enemies/burnt-wrecks';
import { EnemyTank } from '../../combat/enemies/enemy-tank';
import type { EnemyWorld } from '../../combat/enemies/enemy-world';
import { createLineOfSight } from '../../combat/enemies/line-of-sight';
import type { FlatGame } from './flat-game';

/** Everybody who comes for the player, and what he may pick up. */
export function composeEnemies(game: FlatGame): void {
  const { session, battle, combat, registry } = game;
  game.lineOfSight = createLineOfSight(battle);
  const enemies: EnemyWorld = {
    battle,
    seed: session.seed,
    moduleEffects: combat.moduleEffects,
    lineOfSight: game.lineOfSight,
    wrecks: new BurntWrecks(battle.scene, registry.wrecks),
    makeTankRig: game.makeTankRig,
  };
  game.spawnEnemy = (x, z, tier, skin) => new EnemyTank(enemies, x, z, tier, skin);
}
