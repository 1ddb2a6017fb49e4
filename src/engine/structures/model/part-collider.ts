/*
 * Applies the rigid motion between two poses to one shape's stored offset and orientation within
 * its body, working in shared scratch objects that each call overwrites.
 */
import type { Body, Shape } from 'cannon-es';
import { Quaternion, Vector3 } from 'three';
import type { Point3, Rotation } from '../../../math/vectors';

const offset = new Vector3();
const turn = new Quaternion();
const back = new Quaternion();

/** Takes a shape along as its part moves. Convex shapes have their origin beside the part's own, and keep it there. */
export function carryCollider(
  { shapes, shapeOffsets, shapeOrientations }: Body,
  shape: Shape,
  from: { position: Point3; quaternion: Rotation },
  to: { position: Point3; quaternion: Rotation },
): void {
  const index = shapes.indexOf(shape);
  const place = shapeOffsets[index];
  const orientation = shapeOrientations[index];
  // A shape the body doesn't hold gives index −1, so both lookups are undefined and nothing
  // changes.
  if (!place || !orientation) return;
  back.copy(from.quaternion as Quaternion).invert();
  offset.copy(place as unknown as Vector3).sub(from.position as Vector3);
  // Undoes the old turn, then applies the new: an offset of (1, 0, 0) from an unturned part
  // becomes (0, 0, −1) after a quarter turn about y.
  offset.applyQuaternion(back).applyQuaternion(to.quaternion as Quaternion);
  place.set(offset.x + to.position.x, offset.y + to.position.y, offset.z + to.position.z);
  // Premultiplying keeps the shape's own orientation innermost: new turn × inverse old turn ×
  // orientation.
  turn
    .copy(orientation as unknown as Quaternion)
    .premultiply(back)
    .premultiply(to.quaternion as Quaternion);
  orientation.set(turn.x, turn.y, turn.z, turn.w);
}
