import { Vector3 } from 'three';
import { beats } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';
import type { BattleContext, EnemyTankEntity } from '../../contracts/battle-context';
import type { GameEntity } from '../../contracts/game-entity';
import type { PlayerRecord } from '../../contracts/player-record';
import type { StructureContext } from '../../contracts/structure-context';

/** A world in which things burn. */
interface FireWorld {
  readonly battle: { readonly player: PlayerRecord; readonly playerSpec: { readonly fire: number } };
  /** Flames, and the smoke over them. */
  puff(point: Vector3): void;
  /** At least those whose reach touches the ball. */
  near(point: Vector3, radius: number, out: GameEntity[]): readonly GameEntity[];
  tanksAmong(near: readonly GameEntity[]): Iterable<EnemyTankEntity>;
  burnPlayer(amount: number, reason: string): void;
  burnTank(tank: EnemyTankEntity, amount: number): void;
}

type OpenFire = NonNullable<StructureContext['fire']>;

const PUFFS_PER_SECOND = 18;
const BURN_REACH = 9; // m
/** What can catch fire feels it farther off, m. */
const HEAT_REACH = 14;
/** Hit points a second. */
const BURNS = { player: 12, tank: 18 };

const above = new Vector3();
const centre = new Vector3();
const nearby: GameEntity[] = [];

/** The harm that one burning spot does in one step. */
export function createOpenFire(world: FireWorld): OpenFire {
  return (point, dt, age, scale = 1) => {
    const { player, playerSpec } = world.battle;
    centre.copy(point);
    if (beats(age, dt, PUFFS_PER_SECOND)) world.puff(centre);
    const heat = dt * scale;
    if (player.alive && player.pos.distanceTo(centre) <= BURN_REACH) {
      world.burnPlayer(BURNS.player * heat * playerSpec.fire, 'ПОЖАР НЕФТЕБАЗЫ');
    }
    const near = world.near(centre, HEAT_REACH, nearby);
    for (const tank of world.tanksAmong(near)) {
      if (!tank.alive || tank.pos.distanceTo(centre) > BURN_REACH) continue;
      world.burnTank(tank, BURNS.tank * heat * (tank.arc.pattern.fire ?? 1));
    }
    for (const entity of near) if (entity.alive) entity.heat?.(centre, heat);
  };
}

export function createFireDamage(
  battle: Pick<BattleContext, 'player' | 'playerSpec' | 'registry' | 'effects'>,
): OpenFire {
  return createOpenFire({
    battle,
    puff({ x, y, z }: Point3) {
      battle.effects.firePuff(above.set(x, y + 0.5, z), 3.7);
      battle.effects.smokePuff(above.set(x, y + 3, z), 3.1);
    },
    near: (point, radius, out) => battle.registry.near(point, radius, out),
    tanksAmong: () => battle.registry.enemyTanks,
    burnPlayer: (amount, reason) => battle.player.damage(amount, reason),
    // Fire gets in through every slit: armour is no help.
    burnTank(tank, amount) {
      tank.hp -= amount;
      if (tank.hp <= 0) tank.destroy();
    },
  });
}
