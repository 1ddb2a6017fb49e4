/** s */
const PAUSE = 4;

/**
 * Lets the hostile tanks fire one after the other. Behind so near a horizon they all stand within a short shot of the
 * player: a salvo would kill him before he has seen the first of them.
 */
export class FireTurns {
  private nextTurn = 0;

  constructor(private readonly physics: { readonly elapsed: number }) {}

  /** True for whoever may fire now; the others hold their fire. */
  take(): boolean {
    const { elapsed } = this.physics;
    if (elapsed < this.nextTurn) return false;
    this.nextTurn = elapsed + PAUSE;
    return true;
  }
}
