import type { RecoveryClock } from '../../contracts/tank-physics';

const RUN = 5; // s
const REST = 12; // s

/** The low gear's clock: five seconds on, then twelve to recharge. */
export class RecoveryCharge implements RecoveryClock {
  /** Seconds of low gear left. */
  remaining = 0;
  /** Seconds until it may be engaged again. */
  cooldown = 0;
  active = false;

  /** Whether the run is under way now. */
  start(): boolean {
    if (this.active) return true;
    if (this.cooldown > 0) return false;
    this.active = true;
    this.remaining = RUN;
    return true;
  }

  stop(): void {
    if (this.active) this.cooldown = REST;
    this.active = false;
    this.remaining = 0;
  }

  /** True once, at the end of a run. */
  update(dt: number): boolean {
    if (!Number.isFinite(dt) || dt <= 0) return false;
    if (!this.active) {
      this.cooldown = Math.max(0, this.cooldown - dt);
      return false;
    }
    this.remaining = Math.max(0, this.remaining - dt);
    if (this.remaining > 1e-8) return false;
    this.stop();
    return true;
  }

  state(): { remaining: number; cooldown: number; duration: number } {
    return { remaining: this.remaining, cooldown: this.cooldown, duration: RUN };
  }
}
