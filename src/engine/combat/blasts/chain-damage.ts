import { Vector3 } from 'three';
import type { BattleContext } from '../../contracts/battle-context';
import type { ViewState } from '../../contracts/control-state';
import type { ImpactRecord } from '../../contracts/game-entity';
import { isEnemyTank } from '../damage/tank-combat';
import { ChainImpacts } from './chain-impacts';

type ChainBattle = Pick<
  BattleContext,
  'physics' | 'player' | 'protection' | 'run' | 'effects' | 'sound' | 'replay' | 'feed'
>;

/** The chain source of the steel pear round. */
export const STEEL_PEAR = 'СТАЛЬНАЯ ГРУША';

const WEAKEST_TANK_HIT = 4;
const HARDEST_TANK_HIT = 45;
const DEBRIS_REACH = 2.5; // m

/** What a heavy body does to what it hits on the flat map. The player's tank never counts as part of a chain. */
export function chainImpactDamage(
  { physics, player, protection }: Pick<ChainBattle, 'physics' | 'player' | 'protection'>,
  record: ImpactRecord,
): boolean | number {
  const { target, damage, position } = record;
  if (target === physics.tank) {
    if (protection.remaining <= 0 && damage > WEAKEST_TANK_HIT) {
      player.damage(Math.min(HARDEST_TANK_HIT, damage), 'УДАР ОБЛОМКА');
    }
    return false;
  }
  const entity = target.gameEntity;
  if (!entity?.alive) return false;
  if (entity.impact) return entity.impact(record);
  if (isEnemyTank(entity)) {
    entity.hp -= damage;
    entity.supp = Math.min(3, entity.supp + 1.6);
    if (entity.hp <= 0) entity.destroy();
    return true;
  }
  if (!entity.blast) return false;
  const before = entity.hp;
  entity.blast(new Vector3(...position), DEBRIS_REACH, damage);
  return entity.hp !== before;
}

/** The flat map's chains: the player is paid for every further object that one of them reaches. */
export function createSurfaceChains(battle: ChainBattle, view: ViewState): ChainImpacts {
  const { physics, run, effects, sound, replay, feed } = battle;
  return new ChainImpacts(physics, {
    enabled: () => run.started && !run.paused && !run.ended,
    impact: (record) => chainImpactDamage(battle, record),
    effect({ source, position, direction }) {
      const point = new Vector3(...position);
      effects.sparkBurst(point, false);
      if (source !== STEEL_PEAR) return;
      sound.hit(point.distanceTo(battle.player.pos));
      if (view.following) {
        view.impactFollow = { position: point, direction: new Vector3(...direction), R: 5, time: 0.6 };
      }
    },
    reward(count, { position: [x, y, z] }) {
      feed.reward(40 * count, `ДОМИНО ×${count}`);
      replay.mark({ x, y, z }, { tail: 4 });
    },
  });
}
