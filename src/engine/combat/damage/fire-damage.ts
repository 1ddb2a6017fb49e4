import { Vector3 } from 'three';
import type { BattleContext, EnemyTankEntity } from '../../contracts/battle-context';
import type { GameEntity } from '../../contracts/game-entity';
import type { StructureContext } from '../../contracts/structure-context';

const PUFFS_PER_SECOND = 18;
const BURN_REACH = 9; // m
/** What can catch fire feels it farther off, m. */
const HEAT_REACH = 14;

const puff = new Vector3();
const centre = new Vector3();
const nearby: GameEntity[] = [];

/** The harm that one burning spot of the flat map does in one step. */
export function createFireDamage(
  battle: Pick<BattleContext, 'player' | 'playerSpec' | 'registry' | 'effects'>,
): NonNullable<StructureContext['fire']> {
  return (point, dt, age, scale = 1) => {
    const { player, playerSpec, registry, effects } = battle;
    centre.set(point.x, point.y, point.z);
    if (Math.floor(PUFFS_PER_SECOND * age) !== Math.floor(PUFFS_PER_SECOND * (age - dt))) {
      effects.firePuff(puff.set(point.x, point.y + 0.5, point.z), 3.7);
      effects.smokePuff(puff.set(point.x, point.y + 3, point.z), 3.1);
    }
    const heat = dt * scale;
    if (player.alive && player.pos.distanceTo(centre) <= BURN_REACH) {
      player.damage(12 * heat * playerSpec.fire, 'ПОЖАР НЕФТЕБАЗЫ');
    }
    for (const tank of registry.enemyTanks) burn(tank, heat);
    for (const entity of registry.near(centre, HEAT_REACH, nearby)) if (entity.alive) entity.heat?.(centre, heat);
  };
}

/** Fire gets in through every slit: armour is no help. */
function burn(tank: EnemyTankEntity, heat: number): void {
  if (!tank.alive || tank.pos.distanceTo(centre) > BURN_REACH) return;
  tank.hp -= 18 * heat * (tank.arc.pattern.fire ?? 1);
  if (tank.hp <= 0) tank.destroy();
}
