import type { PatternId } from './ids';
import { type PatternEntry, PatternTable } from './skins';

/** What a pattern changes on an enemy tier; tiers carry more than this. */
export interface PatternedTier {
  /** Display name. */
  n: string;
  hp: number;
  /** m/s */
  sp: number;
  turn: number;
  /** Aim spread. */
  sprd: number;
  /** The distance in m that the enemy keeps from its target. */
  keep: number;
  /** Shortest and longest reload in s. */
  rl: readonly [number, number];
}

export const enemySkinIds = Object.keys(PatternTable) as readonly PatternId[];

/** Unlike the player's tank, an enemy takes a pattern's factors unclamped. */
export function applyEnemyPattern<T extends PatternedTier>(tier: T, skin: string): T & { pattern: PatternEntry } {
  const pattern = PatternTable[Object.hasOwn(PatternTable, skin) ? (skin as PatternId) : 'zebra'];
  return {
    ...tier,
    n: `${pattern.name} · ${tier.n}`,
    hp: Math.round(tier.hp * pattern.hp),
    sp: tier.sp * pattern.speed,
    turn: tier.turn * pattern.turn,
    sprd: tier.sprd * pattern.spread,
    keep: Math.min(180, tier.keep * pattern.range),
    rl: [tier.rl[0] * pattern.reload, tier.rl[1] * pattern.reload],
    pattern,
  };
}
