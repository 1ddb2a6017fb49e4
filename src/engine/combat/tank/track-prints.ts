import type { PlayerRecord } from '../../contracts/player-record';

/** Metres between two prints of the tracks. */
const PRINT_GAP = 0.95;
/** A slower tank leaves no prints, m/s. */
const PRINT_SPEED = 2.2;
/** Where the tracks leave the ground: behind the tank's middle and to either side of it, m. */
const PRINT_BEHIND = 2.8;
const PRINT_SIDES = [-2.12, 2.12];

/** Tells where the two tracks leave their next prints. */
export class TrackPrints {
  /** m */
  private sincePrint = 0;

  constructor(private readonly stamp: (x: number, z: number, yaw: number) => void) {}

  update({ pos, yaw, sp }: PlayerRecord, dt: number): void {
    this.sincePrint += Math.abs(sp) * dt;
    if (Math.abs(sp) <= PRINT_SPEED || this.sincePrint <= PRINT_GAP) return;
    this.sincePrint = 0;
    const x = pos.x - PRINT_BEHIND * Math.sin(yaw);
    const z = pos.z - PRINT_BEHIND * Math.cos(yaw);
    for (const side of PRINT_SIDES) this.stamp(x + side * Math.cos(yaw), z - side * Math.sin(yaw), yaw);
  }
}
