export type LaunchPhase = 'rising' | 'armed' | 'launched' | 'disarmed' | 'destroyed';

const COUNTDOWN = 18; // s

/** Counts down to the launch once the boat has surfaced, unless somebody is faster. */
export class LaunchTimer {
  phase: LaunchPhase = 'rising';

  constructor(public remaining = COUNTDOWN) {}

  update(dt: number, isSurfaced: boolean): 'armed' | 'launch' | undefined {
    if (this.phase === 'rising' && isSurfaced) {
      this.phase = 'armed';
      return 'armed';
    }
    if (this.phase !== 'armed') return undefined;
    this.remaining = Math.max(0, this.remaining - dt);
    if (this.remaining > 0) return undefined;
    this.phase = 'launched';
    return 'launch';
  }

  /** False when it comes too late. */
  disarm(): boolean {
    if (this.phase !== 'rising' && this.phase !== 'armed') return false;
    this.phase = 'disarmed';
    return true;
  }

  destroy(): boolean {
    if (this.phase === 'destroyed') return false;
    this.phase = 'destroyed';
    return true;
  }
}
