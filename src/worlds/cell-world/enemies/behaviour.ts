import type { Impact } from '../../cell-encounters';
import type { CellSite } from '../site';
import type { CellEnemy } from './cell-enemy';

/** What the enemies use of their world. */
export interface EnemyWorld
  extends Pick<
    CellSite,
    'ctx' | 'layout' | 'height' | 'progress' | 'scene' | 'physics' | 'fragments' | 'burst' | 'damage'
  > {
  damageOwnDna(amount: number, source: string): void;
}

/** What sets one kind of enemy apart; each enemy has one of its own. */
export interface Behaviour {
  /** It is after the tank, and leaves it alone in the safe fold. */
  readonly hunts: boolean;
  /** s until the next attack, at least, after one was broken off. */
  readonly restAfterStagger: number;
  /** One sub-step of its phases. */
  step(enemy: CellEnemy, dt: number): void;
  isStaggeredBy(enemy: CellEnemy, impact: Impact): boolean;
  /** The attack under way would reach the tank where it is now. */
  threatens(enemy: CellEnemy): boolean;
}
