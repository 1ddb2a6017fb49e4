import type { CreatureType } from '../layout/underworld-layout';

export interface Species {
  /** Of its rig, m. */
  width: number;
  hp: number;
  /** m */
  radius: number;
  /** m/s; a bat's in level flight. */
  speed: number;
  /** Heights above its position, m: of its physics sphere, and of the centre of its point test. */
  bodyHeight: number;
  centreHeight: number;
  /** It wakes up for a player within so many metres of its height. */
  sightHeight: number;
  /** s */
  stagger: number;
  reward: number;
  /** It breaks into no more. */
  pieces: number;
  /** Of its model: what the gun aims at, and the clips. */
  aimNode: string;
  hitClip: string;
  deathClip: string;
}

const WALKER = {
  bodyHeight: 2,
  sightHeight: 12,
  stagger: 0.65,
  aimNode: 'spine_2',
  hitClip: 'Hit',
  deathClip: 'Death',
};

export const SPECIES: Record<CreatureType, Species> = {
  spider: { ...WALKER, width: 12, hp: 85, radius: 3.5, speed: 5, centreHeight: 2.5, reward: 75, pieces: 36 },
  brute: { ...WALKER, width: 19, hp: 280, radius: 5, speed: 3, centreHeight: 4, reward: 250, pieces: 48 },
  bat: {
    ...{ width: 15, hp: 52, radius: 3.6, speed: 9, centreHeight: 2.5, reward: 75, pieces: 36 },
    ...{ bodyHeight: 2.5, sightHeight: 50, stagger: 0.55, aimNode: 'Nose', hitClip: 'Bat_Hit', deathClip: 'Bat_Death' },
  },
};

export interface Gait {
  /** s: one cycle of the legs, the warning, and the flight of a leap. */
  walkCycle: number;
  windup: number;
  leap: number;
  /** m */
  strikeRadius: number;
  strikeDamage: number;
}

export const GAITS: Record<Exclude<CreatureType, 'bat'>, Gait> = {
  spider: { walkCycle: 0.52, windup: 1.8, leap: 0.65, strikeRadius: 5.5, strikeDamage: 10 },
  brute: { walkCycle: 1.37, windup: 2.2, leap: 0.8, strikeRadius: 8.5, strikeDamage: 20 },
};
