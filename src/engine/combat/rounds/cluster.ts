import type { Triple } from '../../../math/vectors';

/** Charges that a cluster round opens into; it counts as that many from the start. */
export const CLUSTER_CHARGES = 7;
export const CLUSTER_OPEN_HEIGHT = 8; // m
/** It never opens nearer to the ground, m. */
export const LOWEST_OPENING = 0.6;
const OPEN_AGE = 0.45; // s: never right at the muzzle

/** Whether a cluster round in flight opens now: on its way down, close above the ground. */
export function clusterShouldOpen(age: number, verticalSpeed: number, height: number): boolean {
  return age >= OPEN_AGE && verticalSpeed < 0 && height <= CLUSTER_OPEN_HEIGHT;
}

interface Bomblet {
  position: Triple;
  velocity: Triple;
  /** Flies on where the round was going; the others fan out round it. */
  central: boolean;
}

/** The charges of a cluster round that opens here; the spin (rad) is how far it had rolled. */
export function clusterBomblets(position: Triple, velocity: Triple, spin = 0): Bomblet[] {
  const [x, y, z] = position;
  const [vx, vy, vz] = velocity;
  const fall = Math.min(-3, 0.4 * vy);
  return Array.from({ length: CLUSTER_CHARGES }, (_, index) => {
    const central = index === 0;
    const angle = spin + ((index - 1) * Math.PI) / 3;
    const cos = central ? 0 : Math.cos(angle);
    const sin = central ? 0 : Math.sin(angle);
    return {
      position: [x + 0.55 * cos, y + 0.15, z + 0.55 * sin],
      velocity: [0.55 * vx + 9 * cos, fall, 0.55 * vz + 9 * sin],
      central,
    };
  });
}
