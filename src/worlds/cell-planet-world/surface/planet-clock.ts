/** The planet's time. It stands still while the player is in another world, and while the game is paused. */
export class PlanetClock {
  /** The player is here. */
  active = false;
  /** s, and the steps that have run. */
  time = 0;
  ticks = 0;

  constructor(private readonly ctx: { paused(): boolean }) {}

  get isRunning(): boolean {
    return this.active && !this.ctx.paused();
  }
}
