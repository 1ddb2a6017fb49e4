import { Vector3 } from 'three';
import type { DestructibleStructure } from '../../../src/engine/structures/model/destructible-structure';

/** How many parts stand before the first and after each of six blasts beside its foot, on one side and the other. */
export function blowByBlow(structure: DestructibleStructure, damage: number): string {
  const { parts, pos, radius } = structure;
  const left = [parts.size];
  for (const side of [1, -1, 1, -1, 1, -1]) {
    const beside = pos.clone().add(new Vector3(0.4 * side * radius, -2, 0.2 * side * radius));
    structure.blast(beside, 1.2 * radius, damage, new Map());
    left.push(parts.size);
  }
  return left.join(' ');
}
