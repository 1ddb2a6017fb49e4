import type { Mesh } from 'three';
import type { DestructibleStructure } from '../../../engine/library';
import type { Triple } from '../../../math/vectors';

/** Puts a sign at a place of a structure's frame; it goes with the part that carries it, or it would hang in the air. */
export function hangSign(
  structure: DestructibleStructure,
  carrier: number,
  sign: Mesh | undefined,
  place: Triple,
): void {
  if (!sign) return;
  sign.position.fromArray(place);
  structure.g.add(sign);
  structure.animation = () => {
    sign.visible = structure.parts.has(carrier);
  };
}
