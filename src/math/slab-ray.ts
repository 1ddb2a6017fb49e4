import type { Point3 } from './vectors';

/** A step of 0 counts as one too small to matter, so that no 0 × ∞ appears. */
const TINY = 1e-200;

/** One segment, held against many boxes that lie along the axes. */
export class SlabRay {
  /** Where it entered and left the last box that it met, as shares of its step. */
  enter = 0;
  leave = 0;
  private x = 0;
  private y = 0;
  private z = 0;
  private perX = 0;
  private perY = 0;
  private perZ = 0;
  /** 3 along the axes on which it reaches a box's upper side first, else 0. */
  private nearX = 0;
  private nearY = 0;
  private nearZ = 0;

  aim(start: Readonly<Point3>, step: Readonly<Point3>): void {
    this.x = start.x;
    this.y = start.y;
    this.z = start.z;
    this.perX = 1 / (Math.abs(step.x) < TINY ? TINY : step.x);
    this.perY = 1 / (Math.abs(step.y) < TINY ? TINY : step.y);
    this.perZ = 1 / (Math.abs(step.z) < TINY ? TINY : step.z);
    this.nearX = this.perX < 0 ? 3 : 0;
    this.nearY = this.perY < 0 ? 3 : 0;
    this.nearZ = this.perZ < 0 ? 3 : 0;
  }

  /**
   * Whether it is in a box somewhere between two shares of its step; the box's lower and upper corner stand at `at`.
   * Nearly all boxes are missed, so it gives up after each axis.
   */
  meet(bounds: Float64Array, at: number, first: number, last: number): boolean {
    let enter = (bounds[at + 1 + this.nearY]! - this.y) * this.perY;
    let leave = (bounds[at + 4 - this.nearY]! - this.y) * this.perY;
    if (enter > last || leave < first) return false;
    const enterX = (bounds[at + this.nearX]! - this.x) * this.perX;
    const leaveX = (bounds[at + 3 - this.nearX]! - this.x) * this.perX;
    if (enterX > enter) enter = enterX;
    if (leaveX < leave) leave = leaveX;
    if (enter > leave) return false;
    const enterZ = (bounds[at + 2 + this.nearZ]! - this.z) * this.perZ;
    const leaveZ = (bounds[at + 5 - this.nearZ]! - this.z) * this.perZ;
    if (enterZ > enter) enter = enterZ;
    if (leaveZ < leave) leave = leaveZ;
    if (enter > leave || enter > last || leave < first) return false;
    this.enter = enter;
    this.leave = leave;
    return true;
  }
}
