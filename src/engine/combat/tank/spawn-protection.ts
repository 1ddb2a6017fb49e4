import { Vector3 } from 'three';
import { type Point3, toTriple } from '../../../math/vectors';

/** Leaving this far behind the place where the tank was put down ends the protection, m. */
const REACH = 12;

type ProtectionEnd = 'left-spawn' | 'elapsed' | 'player-shot';

/** The seconds in which nobody attacks a tank that was just put down. */
export class SpawnProtection {
  remaining = 0;
  /** Where the tank was put down; without it only the time counts. */
  position?: Vector3;
  /** What ended it first. */
  reason: ProtectionEnd | null = null;
  private duration = 0;
  private elapsed = 0;
  private distance = 0;

  arm(seconds: number): void {
    this.remaining = this.duration = seconds;
    this.elapsed = this.distance = 0;
    this.reason = null;
  }

  /** The player took up the fight. */
  clear(): void {
    if (!this.allowsAttack()) this.release('player-shot');
  }

  anchorAt(place: Point3 | undefined): void {
    this.position = place && new Vector3(place.x, place.y, place.z);
  }

  step(dt: number, player: Vector3): void {
    if (this.allowsAttack()) return;
    this.elapsed += dt;
    this.remaining -= dt;
    this.distance = this.position ? player.distanceTo(this.position) : 0;
    if (this.distance > REACH) this.release('left-spawn');
    else if (this.remaining <= 0) this.release('elapsed');
  }

  allowsAttack(): boolean {
    return this.remaining <= 0;
  }

  state() {
    const { remaining, elapsed, duration, distance, reason, position } = this;
    const origin = position ? toTriple(position) : null;
    return { protected: remaining > 0, remaining, elapsed, duration, distance, distanceLimit: REACH, reason, origin };
  }

  private release(reason: ProtectionEnd): void {
    this.remaining = 0;
    this.reason = reason;
  }
}
