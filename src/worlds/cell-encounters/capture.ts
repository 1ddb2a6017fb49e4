/** How a macrophage stalks, catches and holds the tank in both cell worlds: m, m/s, rad, rad/s and s. */
export const CAPTURE = {
  noticeRange: 57,
  turnRate: 1.5,
  speed: 3.5,
  /** It walks while it faces the tank to within the angle and is farther away than the range. */
  walk: { angle: 0.28, range: 12 },
  /** It locks its attack, that far `ahead`, when it faces the tank to within the angle and is within the range. */
  lock: { angle: 0.15, range: 14, ahead: 9.8 },
  radius: 4.1,
  heightTolerance: 7,
  escapeRadius: 5.1,
  longestHold: 2.3,
  /** Until the next attack, by how this one ended. */
  cooldown: { dodged: 3, escaped: 3.8, ended: 4, staggered: 3.2 },
  /** Hit points for each wound. */
  damage: 4,
  reason: 'ЗАХВАТ МАКРОФАГА',
} as const;

/** s */
const FIRST_WOUND = 0.6;
const BETWEEN_WOUNDS = 0.65;

/** A hold that runs its course wounds three times. */
export class CaptureClock {
  private damageTimer = 0;

  start(): void {
    this.damageTimer = FIRST_WOUND;
  }

  /** True when the tank takes a wound in this sub-step. */
  tick(dt: number): boolean {
    this.damageTimer -= dt;
    if (this.damageTimer > 0) return false;
    this.damageTimer += BETWEEN_WOUNDS;
    return true;
  }
}
