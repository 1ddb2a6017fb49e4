/** s */
const PAUSE = 4;

/**
 * Lets the hostile tanks fire one after the other. Behind so near a horizon they all stand within a short shot of the
 * player: a salvo would kill him before he has seen the first of them.
 */
export class FireTurns {
  private pause = 0;

  update(dt: number): void {
    this.pause = Math.max(0, this.pause - dt);
  }

  /** True for whoever may fire now; the others hold their fire. */
  take(): boolean {
    if (this.pause > 0) return false;
    this.pause = PAUSE;
    return true;
  }
}
