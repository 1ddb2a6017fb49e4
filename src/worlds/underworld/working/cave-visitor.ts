import type { Body } from 'cannon-es';
import { areCloserThan, type Point3 } from '../../../math/vectors';

/** The player's tank and the creatures round it, as the working and the return points watch them. */
export interface CaveVisitor {
  readonly player: { readonly pos: Readonly<Point3>; readonly alive: boolean; readonly sp: number };
  readonly physics: { readonly tank?: Body; hasGroundContact(): boolean };
  /** Read at use, living and dead. */
  readonly creatures: readonly { readonly alive: boolean; readonly pos: Readonly<Point3> }[];
}

export function isCreatureNear({ player, creatures }: CaveVisitor, reach: number): boolean {
  for (const { alive, pos } of creatures) if (alive && areCloserThan(pos, player.pos, reach)) return true;
  return false;
}
