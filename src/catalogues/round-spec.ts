import { AmmoTable, type AmmoType } from './ammunition';
import type { AmmoId } from './ids';
import { tankSpec } from './tank-spec';

/** One shot's round: the ammunition type with the tank's and the charge's share in it. */
export interface RoundSpec extends AmmoType {
  id: AmmoId;
  /** Muzzle speed in m/s. */
  velocity: number;
  /** Factor on what the round and its blast do to bodies. */
  impactScale: number;
}

/** Muzzle speed in m/s; `power` is 0.25 to 1. */
export const muzzleSpeed = (type: Pick<AmmoType, 'speed'>, power: number): number => (28 + power * 48) * type.speed;

/** Unknown ids read as the armour-piercing round, the universal tank and its plain paint; `power` is 0.25 to 1. */
export function roundSpec(ammo: string, model = 'worker', power = 0.75, skin = 'army'): RoundSpec {
  const id = Object.hasOwn(AmmoTable, ammo) ? (ammo as AmmoId) : 'ap';
  const type = AmmoTable[id];
  const tank = tankSpec(model, skin);
  return {
    ...type,
    id,
    velocity: muzzleSpeed(type, power),
    damage: type.damage * tank.damage,
    reload: type.reload * tank.reload,
    impactScale: tank.damage,
  };
}
