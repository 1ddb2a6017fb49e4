import { Body } from 'cannon-es';
import { Vector3 } from 'three';
import type { RoundSpec } from '../../../catalogues/round-spec';
import type { BattleContext } from '../../contracts/battle-context';
import { STEEL_PEAR } from '../blasts/chain-damage';
import type { ChainImpacts } from '../blasts/chain-impacts';
import { type CollideEvent, contactNormalInto, contactPointOn } from '../blasts/contact-sides';
import { isEnemyTank } from '../damage/tank-combat';
import { createPearBody } from './pear-body';
import { detonate } from './round-burst';
import { damageScaleOf, MUZZLE_TIME } from './round-figures';
import type { ShotRecord, Tank } from './shot-record';
import type { StrikeWorld } from './strike-world';

const LIFETIME = 16; // s
/** It has fallen through the ground, m. */
const LOWEST = -35;

/** Gives a new round its body. An explosive one goes off at its first touch, which the physics step only notes. */
export function launchSteelRound(
  { physics, player }: Pick<BattleContext, 'physics' | 'player'>,
  chains: Pick<ChainImpacts, 'watch'> | undefined,
  shot: ShotRecord,
  ammo: RoundSpec,
): void {
  const body = createPearBody(physics, shot.p, shot.v, { mass: ammo.mass, scale: damageScaleOf(ammo, shot.dmg) });
  shot.body = body;
  chains?.watch(body, { depth: 0, source: STEEL_PEAR });
  physics.sync(shot.m, body);
  if (!ammo.explosive) return;
  body.addEventListener('collide', ({ body: other, contact }: CollideEvent) => {
    if (!contact?.enabled || shot.detonation || (other === physics.tank && shot.t < MUZZLE_TIME)) return;
    shot.detonation = contactPointOn(body, contact, new Vector3());
    const target: Tank | undefined =
      other === physics.tank ? player : isEnemyTank(other.gameEntity) ? other.gameEntity : undefined;
    if (!target) return;
    const direction = new Vector3().copy(body.velocity);
    if (direction.length() < 0.001) direction.copy(shot.v);
    const normal = contactNormalInto(body, contact, new Vector3());
    shot.tankImpact = { target, point: shot.detonation.clone(), normal, direction };
  });
}

export function burstSteelRound<Shot extends ShotRecord>(world: StrikeWorld<Shot>, shot: Shot, point: Vector3): void {
  const { tankImpact, aircraftHit } = shot;
  const tank = tankImpact?.target;
  detonate(world, shot, { trigger: 'steel', point, entity: aircraftHit, direct: aircraftHit, tank }, tankImpact);
}

/** It will not go off any more. */
export function isSteelRoundLost({ t }: ShotRecord, body: Body, height: number): boolean {
  return t > LIFETIME || body.sleepState === Body.SLEEPING || height < LOWEST;
}
