import { Quaternion, Vector3 } from 'three';
import { toTriple } from '../../../math/vectors';
import type { ContactHit } from '../../contracts/game-entity';
import type { TankHitResult } from '../../contracts/tank-hit';
import { isEnemyTank, rigOf } from '../damage/tank-combat';
import { frameImpact } from './impact-view';
import type { FlyingRounds } from './rounds-context';
import type { EmbeddedRound, ShotRecord, Tank } from './shot-record';

const turn = new Quaternion();

/** The tank that a contact belongs to. */
export function tankOf({ ctx }: FlyingRounds, hit: ContactHit['hit'] | undefined): Tank | undefined {
  if (hit === 'pl') return ctx.battle.player;
  return typeof hit === 'object' && isEnemyTank(hit) ? hit : undefined;
}

/** Sticks a round with a fuse to whatever it has struck. */
export function embed(rounds: FlyingRounds, shot: ShotRecord, contact: ContactHit, fuse: number): void {
  const { hit, part, point, normal } = contact;
  const tank = tankOf(rounds, hit);
  const group = tank ? rigOf(tank)?.g : typeof hit === 'object' ? hit.g : undefined;
  const anchor = part?.m ?? group;
  anchor?.updateWorldMatrix(true, false);
  shot.embedded = {
    remaining: fuse,
    target: hit,
    anchor,
    local: anchor?.worldToLocal(point.clone()),
    normal: normal?.clone() ?? shot.v.clone().negate().normalize(),
    velocity: shot.v.clone(),
    orientation: tank && group?.getWorldQuaternion(new Quaternion()),
  };
  shot.p.copy(point);
  // It stands still; what is left of the velocity tells the camera where it was going.
  shot.v.normalize();
  shot.m.position.copy(point);
  rounds.logShotEvent({ type: 'embedded', ammo: shot.ammo?.id, position: toTriple(point) });
  rounds.ctx.battle.effects.sparkBurst(point, false);
}

/** Rides on its target until the fuse has burnt. */
export function stepEmbedded(rounds: FlyingRounds, shot: ShotRecord, embedded: EmbeddedRound, dt: number): void {
  const { anchor, local, target } = embedded;
  if (anchor && local) {
    if (typeof target === 'object') target.syncParts?.();
    anchor.updateWorldMatrix(true, false);
    anchor.localToWorld(shot.p.copy(local));
    shot.m.position.copy(shot.p);
  }
  embedded.remaining -= dt;
  if (embedded.remaining <= 0) goOff(rounds, shot, embedded);
}

function goOff(rounds: FlyingRounds, shot: ShotRecord, embedded: EmbeddedRound): void {
  const { battle, shotEffects } = rounds.ctx;
  const { target } = embedded;
  const { ammo, p, R, dmg } = shot;
  rounds.logShotEvent({ type: 'fuse', ammo: ammo?.id, position: toTriple(p) });
  if (ammo) shotEffects.impact(p, ammo, shot.initial);
  frameImpact(rounds, shot, p);
  const tank = tankOf(rounds, target);
  if (tank) strikeFromInside(rounds, shot, embedded, tank);
  const direct = typeof target === 'object' && target.air && target.hitDamage ? target : undefined;
  battle.explode(p, R, dmg, 1, { ...ammo, combatDirect: tank, direct });
  rounds.remove(shot);
}

/** The charge still points the way it came in, however the tank has turned since. */
function strikeFromInside({ ctx }: FlyingRounds, shot: ShotRecord, embedded: EmbeddedRound, tank: Tank): void {
  const { battle, hitReport } = ctx;
  rigOf(tank)?.g.getWorldQuaternion(turn);
  if (embedded.orientation) turn.multiply(embedded.orientation.clone().invert());
  const direction = new Vector3().copy(embedded.velocity).applyQuaternion(turn);
  const hit = {
    source: 'direct',
    hitId: shot.id,
    point: shot.p,
    normal: new Vector3().copy(embedded.normal).applyQuaternion(turn),
    direction,
    velocity: direction,
    ammo: shot.ammo,
  };
  const result: TankHitResult | undefined = isEnemyTank(tank)
    ? tank.damage?.(shot.dmg, hit)
    : tank.damage(shot.dmg, 'ОТЛОЖЕННЫЙ ФУГАС', hit);
  if (shot.owner !== 'p') return;
  battle.score.stats.hits++;
  hitReport.tank(result);
}
