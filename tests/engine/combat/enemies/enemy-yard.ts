import { BurntWrecks } from '../../../../src/engine/combat/enemies/burnt-wrecks';
import { EnemyTank } from '../../../../src/engine/combat/enemies/enemy-tank';
import type { EnemyWorld } from '../../../../src/engine/combat/enemies/enemy-world';
import { createLineOfSight } from '../../../../src/engine/combat/enemies/line-of-sight';
import { firingRange, makeTank } from '../firing-range';

/** Level ground with the player at the origin and real enemy tanks. */
export function enemyYard(options?: Parameters<typeof firingRange>[0]) {
  const range = firingRange(options);
  const { battle, combat, registry } = range;
  const world: EnemyWorld = {
    battle,
    seed: 7,
    moduleEffects: combat.moduleEffects,
    lineOfSight: createLineOfSight(battle),
    wrecks: new BurntWrecks(battle.scene, registry.wrecks, battle.ground),
    makeTankRig: (_hull, _turret, _dark, model = 'worker') => makeTank(model),
  };
  return {
    ...range,
    spawn: (x: number, z: number, tier = 1, skin?: string) => new EnemyTank(world, x, z, tier, skin),
  };
}
