/** What tells whether the planet's clocks go. */
export interface PausableWorld {
  /** False while the player is in another world. */
  readonly active: boolean;
  readonly ctx: { paused(): boolean };
}

export function isRunning(world: PausableWorld): boolean {
  return world.active && !world.ctx.paused();
}

/** A step or a damage that counts: a finite number above 0. */
export function isPositive(amount: number): boolean {
  return Number.isFinite(amount) && amount > 0;
}
