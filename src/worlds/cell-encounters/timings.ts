/** Seconds that the creatures of both cell worlds keep to. */
export const TIMINGS = {
  drillerWarning: 3.2,
  inject: 0.55,
  /** Between an injection, or a warning that was broken off, and the next warning. */
  drillerRest: 6.5,
  macrophageWarning: 1.7,
  closing: 0.48,
  macrophageRecovery: 1.3,
  stagger: 0.9,
  /** A creature flinches for so long after each hit. */
  hurt: 0.45,
} as const;
