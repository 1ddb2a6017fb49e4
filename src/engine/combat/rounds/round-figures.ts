import type { RoundSpec } from '../../../catalogues/round-spec';

/** What going through something leaves of a round's damage and speed. */
export const PIERCE_DAMAGE = 0.62;
export const PIERCE_SPEED = 0.83;
/** The blow to a pierced part, J for each point of damage. */
export const PIERCE_ENERGY = 1600;
/** What a glancing blow leaves of speed and damage. */
export const RICOCHET_LOSS = 0.68;
/** For so long a steel round may still touch the tank that fired it, s. */
export const MUZZLE_TIME = 0.2;
/** Push of a shot on the tank per m/s of muzzle speed, kg. */
const RECOIL = { usual: 6, heavy: 14 };
/** A round that has met nothing by then is taken out of the air, s. */
export const ROUND_LIFETIME = 14;
/** Fires of burning ammunition at one time. */
export const MOST_ROUND_FIRES = 8;

/** The factor on what a round with so much damage left does by its weight or by its fire. */
export function damageScaleOf({ impactScale = 1, damage }: RoundSpec, dmg: number): number {
  return damage > 0 ? (impactScale * dmg) / damage : 1;
}

/** Push on the tank per m/s of muzzle speed, kg. */
export function gunRecoil(_round: RoundSpec, heavy: boolean): number {
  return heavy ? RECOIL.heavy : RECOIL.usual;
}

/** The same where steel pushes with all that it weighs. */
export function roundRecoil(round: RoundSpec, heavy: boolean): number {
  return (!heavy && round.kinetic && round.mass) || gunRecoil(round, heavy);
}
