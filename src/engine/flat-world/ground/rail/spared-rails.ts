import { clamp } from '../../../../math/scalars';

/** Nothing is dug this close to the rails, m: the track would hang over the hole. */
export const RAIL_GUARD = 10;
/** Within so many metres from there a hole may reach its full depth: no tank could climb a wall. */
const RAIL_BANK = 9;
/** From here on the rails hold back no crater, m. */
export const RAIL_REACH = RAIL_GUARD + RAIL_BANK;

/** How much of a crater the ground so far from the rails gives way to, 0 to 1. */
export function craterShare(railDistance: number): number {
  return clamp((railDistance - RAIL_GUARD) / RAIL_BANK, 0, 1);
}
