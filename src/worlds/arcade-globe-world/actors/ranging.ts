import { Vector3 } from 'three';

/** How far beside its target the first shell may go, m, and the share of that which each further one keeps. */
const FIRST = 15;
const CORRECTED = 0.5;
/** A target that has moved so far since the last shell has to be found anew, m. */
const LOST = 8;
/** No shell leaves the gun's line by more, rad. */
const WIDEST = 0.6;

/**
 * A gunner corrects his aim from shell to shell, as long as the target stands still. On so small a planet every shot is a
 * short one: without this, the first would hit.
 */
export class Ranging {
  private error = FIRST;
  private readonly firedAt = new Vector3();

  /** How far the next shell may stray for this alone, rad. */
  spreadAt(target: Vector3, away: number): number {
    this.error = target.distanceTo(this.firedAt) > LOST ? FIRST : this.error * CORRECTED;
    this.firedAt.copy(target);
    return Math.min(WIDEST, this.error / away);
  }
}
