/*
 * Sets the parts of a widely spread structure one by one on the places that a curved surface gives
 * them. projectDistributedParts leaves other kinds untouched and says so in its result. For the
 * rest it lifts each part out of the blueprint's frame, asks originalFrame for its new pose and
 * writes that back in the frame of `structure.g`. The structure must already stand where it
 * belongs and hold its parts under the blueprint's ids, and its bounds are renewed after the last
 * move.
 */
import { type InstancedMesh, Quaternion, Vector3 } from 'three';
import type { StructureBlueprint } from '../../contracts/structure-blueprint';
import type { Pose } from '../../contracts/structure-context';
import type { DestructibleStructure } from '../../structures/model/destructible-structure';
import { isScaled } from './structure-blueprint';

/** Structures that lie spread over a wide area: on a curved ground each of their parts needs a place of its own. */
export const DISTRIBUTED_KINDS: ReadonlySet<string> = new Set(['ice-floes', 'runway', 'dock', 'fence', 'pipes']);

export interface SourceSurface {
  /** Where a pose of the flat map is on the curved ground. */
  originalFrame(pose: Pose & { scale: Vector3 }): Pose;
}

export type ProjectionResult =
  | { projected: false; kind: string; parts: 0; reason: 'rigid-source-kind' }
  | { projected: true; kind: string; parts: number; geometryScaled: false; geometryMutated: false };

const SMALLEST_RADIUS = 4; // m

/** Bends a hydrated structure onto a curved ground: its parts are moved one by one, and none of them is bent itself. */
export function projectDistributedParts(
  structure: DestructibleStructure,
  blueprint: StructureBlueprint,
  { surface }: { surface: Partial<SourceSurface> },
): ProjectionResult {
  const { kind } = blueprint;
  if (!DISTRIBUTED_KINDS.has(kind)) return { projected: false, kind, parts: 0, reason: 'rigid-source-kind' };
  if (!surface.originalFrame || blueprint.hydration !== 'parts' || !structure.parts) {
    throw new Error('Distributed source parts require their actual blueprint and originalFrame');
  }
  const source = {
    position: new Vector3(...blueprint.sourcePose.position),
    quaternion: new Quaternion(...blueprint.sourcePose.quaternion),
    scale: new Vector3(...blueprint.sourcePose.scale),
  };
  // The sums below use only the turn and position of both frames. A scale on either would put the
  // parts in the wrong places.
  if (isScaled(source) || isScaled(structure.g)) {
    throw new Error('Distributed source geometry must stay in unscaled metres');
  }

  const { g, body } = structure;
  const intoStructure = g.quaternion.clone().invert();
  let radius = SMALLEST_RADIUS;
  for (const { id, position, quaternion, size } of blueprint.parts) {
    if (!structure.parts.has(id)) throw new Error(`Distributed source part is absent: ${id}`);
    const scale = new Vector3(...size);
    // From the part's frame to the flat map: first the turn of the source, then its position. The
    // new pose therefore starts from the captured place, not from where the part is now.
    const placed = surface.originalFrame({
      position: new Vector3(...position).applyQuaternion(source.quaternion).add(source.position),
      quaternion: new Quaternion(...quaternion).premultiply(source.quaternion),
      scale,
    });
    // The way back into the structure: first take off its position, then undo its turn. With an
    // unturned structure at (100, 0, 0), a part placed at (103, 0, 4) lands at (3, 0, 4).
    const place = new Vector3().copy(placed.position).sub(g.position).applyQuaternion(intoStructure);
    structure.movePart(id, place, new Quaternion().copy(placed.quaternion).premultiply(intoStructure));
    // Distance plus half the diagonal of the part, so that the sphere holds it however it is
    // turned: 5 for the place above and 1.5 for a size of 2 by 2 by 1 make 6.5.
    radius = Math.max(radius, place.length() + scale.length() / 2);
  }
  // three.js keeps the sphere of an instanced mesh once it is computed and culls by it; an old one
  // could hide parts that have moved.
  for (const child of g.children)
    if ((child as InstancedMesh).isInstancedMesh) (child as InstancedMesh).computeBoundingSphere();
  structure.radius = radius;
  structure.hitR = radius;
  structure.syncParts();
  // cannon-es does not notice by itself that shapes have moved within a body, so the radius is
  // computed anew and the box marked as out of date.
  body.updateBoundingRadius();
  body.aabbNeedsUpdate = true;
  return { projected: true, kind, parts: blueprint.parts.length, geometryScaled: false, geometryMutated: false };
}
