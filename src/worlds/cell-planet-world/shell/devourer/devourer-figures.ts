import type { Triple } from '../../../../math/vectors';

export type DevourerPhase =
  'dormant' | 'warning' | 'closing' | 'inside' | 'breached' | 'escaped' | 'cooldown' | 'destroyed';

/** Of the marked circle and of the ring of walls, and the height up to which the tank is inside, m. */
export const TRAP = { radius: 24, height: 20 } as const;
/** s */
export const DEVOURER_TIMES = { warning: 3, closing: 3, cooldown: 6, flash: 0.35 } as const;

export const WALLS = 12;
/** m: along the ring, up, and outwards. */
export const WALL_HALF_SIZE: Readonly<Triple> = [6.7, 5.5, 0.9];
/** What a broken wall leaves open, m. */
export const OPENING = { width: 11.4, height: 10.8 } as const;

/** m: its own size, and how far its acid reaches. */
export const LYSOSOME = { radius: 2.35, zoneRadius: 11.5 } as const;

export function isTrapped(phase: DevourerPhase): boolean {
  return phase === 'inside' || phase === 'breached';
}

/** It has chosen a place away from its home. */
export function isEngaged(phase: DevourerPhase): boolean {
  return isTrapped(phase) || phase === 'warning' || phase === 'closing' || phase === 'escaped';
}
