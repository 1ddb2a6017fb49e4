import type { Vector3 } from 'three';
import type { RaiderChassis } from './raider-chassis';
import { ALIGNED } from './raider-figures';

/** rad from the straight way. Lengths in m, times in s. */
const DETOUR = { turns: [0.5, 1, 1.5, 2], length: 11, arrived: 2, after: 0.4, longest: 6, most: 10 };

/** Brings a raider to a place, round whatever bars the straight way. Places are unit directions. */
export class RaiderWay {
  private detour: Vector3 | null = null;
  private detourTime = 0;
  private detours = 0;
  private barredFor = 0;
  /** It goes on round the same side of a thing, or it would turn to and fro before it. */
  private side = 1;

  constructor(private readonly chassis: RaiderChassis) {}

  /** For another place. */
  setOut(): void {
    this.detour = null;
    this.detours = 0;
  }

  /** At a speed in m/s and a turning rate in rad/s. False once there seems to be no way. */
  goTo(goal: Vector3, speed: number, rate: number, dt: number): boolean {
    const { walker } = this.chassis;
    this.detourTime += dt;
    if (this.detour && (walker.arcTo(this.detour) < DETOUR.arrived || this.detourTime > DETOUR.longest)) {
      this.detour = null;
    }
    const isAligned = walker.turnTo(this.detour ?? goal, dt, rate) < ALIGNED.drive;
    const isBarred = !this.chassis.drive(isAligned ? speed : 0, dt);
    if (isBarred) this.barredFor += dt;
    else if (isAligned) this.barredFor = 0;
    return this.barredFor < DETOUR.after || this.seekDetour(goal);
  }

  private seekDetour(goal: Vector3): boolean {
    this.barredFor = 0;
    this.detourTime = 0;
    this.detour = this.freeOn(this.side, goal);
    if (!this.detour) {
      this.side = -this.side;
      this.detour = this.freeOn(this.side, goal);
    }
    return this.detour !== null && ++this.detours <= DETOUR.most;
  }

  private freeOn(side: number, goal: Vector3): Vector3 | null {
    const turns = DETOUR.turns.map((turn) => side * turn);
    return this.chassis.walker.firstFree(goal, turns, () => DETOUR.length);
  }
}
