import { Vector3 } from 'three';
import type { EnemyTankEntity } from '../../contracts/battle-context';
import type { ArcadeImpact } from '../../contracts/structure-context';

const BLOW_RADIUS = 6; // m

const centre = new Vector3();

/** What a rock or a train does to anything but the player's tank. True when an enemy tank died of it. */
export function strikeEntity({ target, position, damage }: ArcadeImpact): boolean {
  const entity = target.gameEntity;
  if (!entity?.alive || !entity.blast || entity.kind === 'boulder') return false;
  if (entity.kind !== 'enemy') {
    entity.blast(centre.copy(position), BLOW_RADIUS, damage);
    return false;
  }
  const tank = entity as EnemyTankEntity;
  tank.hp -= damage;
  tank.supp = Math.min(3, tank.supp + 1.6);
  tank.acq = Math.max(tank.acq, 0.8);
  if (tank.hp <= 0) tank.destroy();
  return !tank.alive;
}
