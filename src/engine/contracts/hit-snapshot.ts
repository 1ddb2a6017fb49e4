import type { GameEntity, HittablePart } from './game-entity';

/** What a target was like before a round struck it; the hit report compares. */
export interface HitSnapshot {
  /** "g" is the ground, "pl" the player's tank. */
  entity: GameEntity | string | undefined;
  part?: HittablePart;
  /** The entity counts hit points of its own. */
  entityHp: boolean;
  hp: number;
  parts?: number;
  weak: number;
  edits: number;
  alive: boolean;
}
