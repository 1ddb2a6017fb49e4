import type { PartImpact } from '../../../engine/contracts/game-entity';

/** Of the crater that a heavy body leaves in floor or rock, m. */
export const IMPACT_RADIUS = 8;

const WEAKEST = 16000; // J
const SLOWEST = 4; // m/s
const ENERGY_PER_STRENGTH = 600000; // J

/** The strength of that crater; 0 for a blow that leaves none. */
export function impactStrength({ energy, speed }: Pick<PartImpact, 'energy' | 'speed'>): number {
  return energy < WEAKEST || speed < SLOWEST ? 0 : Math.min(1, 0.2 + energy / ENERGY_PER_STRENGTH);
}
