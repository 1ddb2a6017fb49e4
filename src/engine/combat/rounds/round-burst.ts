import type { Vector3 } from 'three';
import type { GameEntity, HittablePart } from '../../contracts/game-entity';
import type { HitSnapshot } from '../../contracts/hit-snapshot';
import type { Explode } from '../../contracts/structure-context';
import type { TankHitResult } from '../../contracts/tank-hit';
import { hitSnapshot } from '../damage/hit-snapshot';
import { isEnemyTank } from '../damage/tank-combat';
import type { ShotRecord, Tank } from './shot-record';
import type { Burst, BurstCause, StrikeWorld } from './strike-world';

/** Where and how a round meets armour. */
export interface ArmourBlow {
  point: Vector3;
  normal?: Vector3;
  direction: Vector3;
}

/** What the player is told has hit him. */
const REASONS: Readonly<Record<BurstCause, string>> = {
  contact: 'ПОПАДАНИЕ СНАРЯДА',
  fuse: 'ОТЛОЖЕННЫЙ ФУГАС',
  steel: 'СТАЛЬНАЯ ГРУША',
};
/** A round that bursts on a thing, not beside it, does that much more. */
const CONTACT_BOOST = 1.15;

/** The tank that a contact belongs to. */
export function tankOf({ battle }: Pick<StrikeWorld, 'battle'>, hit: GameEntity | string): Tank | undefined {
  if (hit === 'pl') return battle.player;
  return typeof hit === 'object' && isEnemyTank(hit) ? hit : undefined;
}

export function directTank<Shot extends ShotRecord>(
  world: StrikeWorld<Shot>,
  shot: Shot,
  tank: Tank,
  { point, normal, direction }: ArmourBlow,
  trigger: BurstCause,
): TankHitResult | undefined {
  const hitId = trigger === 'contact' ? `${shot.id}:${shot.penetrations ?? 0}` : shot.id;
  const ammo = shot.ammo ?? { id: 'ap' };
  const hit = { source: 'direct', hitId, point, normal, direction, velocity: direction, ammo };
  const result = isEnemyTank(tank)
    ? tank.damage?.(shot.dmg, hit)
    : world.damagePlayer(shot.dmg, shot.reason ?? REASONS[trigger], hit);
  world.onTankHit?.(shot, tank, result, point, trigger);
  return result;
}

/** The end of a round. With a blow, its tank has not been struck yet. */
export function detonate<Shot extends ShotRecord>(
  world: StrikeWorld<Shot>,
  shot: Shot,
  burst: Burst,
  blow?: ArmourBlow,
): void {
  const { trigger, tank } = burst;
  world.onBurst(shot, burst);
  if (tank && blow) directTank(world, shot, tank, blow, trigger);
  world.explode(shot, burst);
}

/** The blast of a round under the open sky. Returns its damage. */
export function blastOf(shot: ShotRecord, { trigger, point, entity, tank, direct }: Burst, explode: Explode): number {
  const { id, ammo, dmg, R } = shot;
  const damage = dmg * (entity && trigger === 'contact' ? CONTACT_BOOST : 1);
  explode(point, R, damage, 1, { ...ammo, blastId: `${id}-blast`, combatDirect: tank, direct });
  return damage;
}

/** What to compare a struck thing with afterwards, for the player's hit report. */
export function snapshotBefore<Shot extends ShotRecord>(
  { rules }: Pick<StrikeWorld<Shot>, 'rules'>,
  shot: Shot,
  hit: GameEntity | string | undefined,
  part?: HittablePart,
): HitSnapshot | undefined {
  const isReported = shot.owner === 'p' && typeof hit === 'object' && rules.isReported(hit, shot);
  return isReported ? hitSnapshot(hit, part) : undefined;
}
