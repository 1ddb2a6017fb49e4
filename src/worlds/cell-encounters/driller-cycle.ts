import { TIMINGS } from './timings';

/** Points of an untouched DNA, and what one injection takes. */
export const WHOLE_DNA = 100;
export const INJECTION_DAMAGE = 4;

/** A driller that sits on its pore. */
interface SeatedDriller {
  readonly phase: string;
  readonly phaseTime: number;
  /** s until it may warn again; its owner counts it down. */
  cooldown: number;
  transition(phase: 'idle' | 'warning' | 'inject'): void;
}

/** Rest, warn, inject. Tells what has just begun, for the owner to announce or to carry out. */
export function stepDrillerCycle(driller: SeatedDriller): 'warning' | 'inject' | undefined {
  const { phase, phaseTime } = driller;
  if (phase === 'idle' && driller.cooldown <= 0) {
    driller.transition('warning');
    return 'warning';
  }
  if (phase === 'warning' && phaseTime >= TIMINGS.drillerWarning) {
    driller.transition('inject');
    return 'inject';
  }
  if (phase === 'inject' && phaseTime >= TIMINGS.inject) {
    driller.cooldown = TIMINGS.drillerRest;
    driller.transition('idle');
  } else if (phase === 'stagger' && phaseTime >= TIMINGS.stagger) driller.transition('idle');
  return undefined;
}
