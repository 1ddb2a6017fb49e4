import type { PatternedTier } from './enemy-pattern';
import type { TankClassId } from './ids';

export interface EnemyTier extends PatternedTier {
  /** The class whose model it drives. */
  model: TankClassId;
  /** Damage and blast radius (m) of its shells. */
  dmg: number;
  R: number;
  /** Points for killing it. */
  pts: number;
  /** Hull, turret and dark parts, while there is no model file. */
  c: readonly [hull: number, turret: number, dark: number];
}

/** Light, medium, heavy: index 0 to 2. */
export type EnemyTierIndex = 0 | 1 | 2;

export const EnemyTierTable: readonly [Readonly<EnemyTier>, Readonly<EnemyTier>, Readonly<EnemyTier>] = [
  {
    n: 'ЛЁГКИЙ',
    model: 'scout',
    hp: 62,
    sp: 15.8,
    turn: 1.8,
    dmg: 22,
    R: 9,
    rl: [1.6, 2.6],
    sprd: 0.052,
    keep: 50,
    pts: 170,
    c: [0x596247, 0x697254, 0x293026],
  },
  {
    n: 'СРЕДНИЙ',
    model: 'worker',
    hp: 108,
    sp: 11.5,
    turn: 1.15,
    dmg: 34,
    R: 11,
    rl: [2.6, 4.2],
    sprd: 0.028,
    keep: 92,
    pts: 250,
    c: [0x6d3a34, 0x7d443a, 0x33292a],
  },
  {
    n: 'ТЯЖЁЛЫЙ',
    model: 'bunker',
    hp: 205,
    sp: 7.4,
    turn: 0.72,
    dmg: 60,
    R: 17,
    rl: [5, 7.2],
    sprd: 0.015,
    keep: 135,
    pts: 430,
    c: [0x4d5960, 0x5e6970, 0x252b2e],
  },
];
