import type { RoundSpec } from '../../../catalogues/round-spec';
import { CLUSTER_CHARGES } from './cluster';
import type { ShotRecord } from './shot-record';

/** Charges that may fly at one time, and steel bodies among them. */
export function roundLimits(isTouch: boolean): { charges: number; bodies: number } {
  return isTouch ? { charges: 56, bodies: 4 } : { charges: 96, bodies: 6 };
}

/** A closed cluster holds the room of all its charges. */
export function chargesOf(ammo: RoundSpec | undefined): number {
  return ammo?.cluster ? CLUSTER_CHARGES : 1;
}

export function chargesAmong(shots: readonly ShotRecord[]): number {
  let charges = 0;
  for (const { ammo } of shots) charges += chargesOf(ammo);
  return charges;
}
