import { clamp } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';
import type { TrackState } from '../../contracts/korvant-game';
import { canRepair, type RepairConditions } from './tank-combat';

const WHOLE = 60;
/** Seconds of standing still that putting both tracks on takes. */
const REPAIR_TIME = 5.5;
const WEAKEST_HIT = 8;

/** Where the tracks are, in metres from the centre of the tank's body. */
function isAtTrack({ x, y, z }: Point3): boolean {
  const side = Math.abs(x);
  return side >= 1.25 && side <= 5 && Math.abs(z) <= 5 && y >= -2.6 && y <= 0.35;
}

/** The player's two tracks: heavy hits low on the side throw them off, a quiet moment puts them back on. */
export class TrackDamage {
  /** 0..60 each; the one at −x first. */
  readonly health: [left: number, right: number] = [WHOLE, WHOLE];
  /** Seconds of repair done. */
  progress = 0;
  /** The player asked for a repair. */
  requested = false;
  repairs = 0;

  get isDamaged(): boolean {
    return this.health[0] < WHOLE || this.health[1] < WHOLE;
  }

  /** A hit at a point of the tank's own frame; true when it has just thrown a track off. */
  impact(point: Point3, damage: number): boolean {
    if (!isAtTrack(point) || damage < WEAKEST_HIT) return false;
    const side = point.x < 0 ? 0 : 1;
    const before = this.health[side];
    this.health[side] = clamp(before - 0.9 * damage, 0, WHOLE);
    this.interrupt();
    return before > 0 && this.health[side] === 0;
  }

  /** Whoever shoots or is hurt stops repairing. */
  interrupt(): void {
    this.progress = 0;
    this.requested = false;
  }

  /** True on the step that completes a repair. */
  update(dt: number, conditions: RepairConditions): boolean {
    const isStill = canRepair(conditions);
    if (!(conditions.repair || this.requested) || !this.isDamaged || !isStill) {
      this.progress = 0;
      if (!isStill) this.requested = false;
      return false;
    }
    this.progress += dt;
    if (this.progress < REPAIR_TIME) return false;
    this.health.fill(WHOLE);
    this.interrupt();
    this.repairs++;
    return true;
  }

  state(): TrackState {
    const [left, right] = this.health;
    return {
      left: left / WHOLE,
      right: right / WHOLE,
      progress: this.progress / REPAIR_TIME,
      requested: this.requested,
      damaged: this.isDamaged,
      repairs: this.repairs,
    };
  }
}
