import type { WalkerBuild } from '../movement/walker';

/** What every kind of creature has; a kind is one row of `SPECIES`. */
export interface Species {
  /** As the mission calls it. */
  readonly name: string;
  /** Radius of its dot on the minimap, pixels. */
  readonly mark: number;
  /** The model, and its width in m. */
  readonly rig: { readonly id: 'spider' | 'bat'; readonly width: number; readonly brute?: boolean };
  readonly flies: boolean;
  /** For walking, and for finding a guard of this kind its post. */
  readonly build: WalkerBuild;
  readonly hp: number;
  /** m */
  readonly radius: number;
  /** m/s; a flier's in level flight. */
  readonly speed: number;
  /** Heights above its position at which its physics sphere lies and blasts are measured, m. */
  readonly bodyHeight: number;
  readonly blastHeight: number;
  /** It wakes up for a player within so many metres of its height. */
  readonly sightHeight: number;
  /** s */
  readonly stagger: number;
  readonly reward: number;
  /** It breaks into no more. */
  readonly pieces: number;
  /** Of its model: what the gun aims at, and the clips. */
  readonly aimNode: string;
  readonly hitClip: string;
  readonly deathClip: string;
}

/** How a walker goes and strikes. */
export interface Gait {
  /** s: one cycle of the legs, the warning, and the flight of a leap. */
  readonly walkCycle: number;
  readonly windup: number;
  readonly leap: number;
  /** m */
  readonly strikeRadius: number;
  readonly strikeDamage: number;
}

export interface WalkingSpecies extends Species {
  readonly gait: Gait;
  /** Radius of each eye, m. */
  readonly eyes: number;
}
