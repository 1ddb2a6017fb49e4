import type { ModuleFactors, TankHitInput, TankHitResult } from './tank-hit';

/** The running gear of whatever physics the tank is in. */
export interface RunningGear {
  readonly vehicle?: { readonly wheelInfos: readonly { readonly isInContact: boolean }[] };
}

/** How a further world harms and repairs the same player. */
export interface PlayerCombatContext {
  damage(amount: number, reason: string, hit?: TankHitInput): TankHitResult | undefined;
  factors(): ModuleFactors;
  /** Health of the two tracks 0..1, the one at −x first; written anew by the next call. */
  tracks(): readonly [number, number];
  /** Modules and tracks are mended while the tank stands still; true on the step that completes a repair. */
  stepFieldRepair(dt: number, physics: RunningGear, water?: number): boolean;
}
