import { Matrix4, Quaternion, Vector3 } from 'three';
import type { Point3, Rotation } from './vectors';

const right = new Vector3();
const above = new Vector3();
const ahead = new Vector3();
const turn = new Quaternion();
const axes = new Matrix4();

/** The turn about a unit axis that takes one direction to another, both seen along the axis: −π to π, right-handed. */
export function signedAngle(from: Point3, to: Point3, axis: Point3): number {
  ahead.copy(from);
  const cosine = ahead.dot(to) - ahead.dot(axis) * above.copy(to).dot(axis);
  return Math.atan2(ahead.cross(to).dot(axis), cosine);
}

/** The attitude of a model whose +y is `up` and whose +z looks as nearly along `forward` as that allows. */
export function attitudeOf(up: Point3, forward: Point3, out: Quaternion): Quaternion {
  above.copy(up).normalize();
  right.crossVectors(above, forward);
  if (right.lengthSq() < 1e-12) fromLevel(above, 1, 0, 0, right);
  ahead.crossVectors(right.normalize(), above);
  return out.setFromRotationMatrix(axes.makeBasis(right, above, ahead));
}

/** One of a body's or a model's own axes, in world axes. */
export function turned(axis: Point3, { x, y, z, w }: Rotation, out: Vector3): Vector3 {
  return out.copy(axis).applyQuaternion(turn.set(x, y, z, w));
}

/** Takes the share along a unit `up` out of a vector, in place. */
export function levelled(vector: Vector3, up: Point3): Vector3 {
  return vector.addScaledVector(up, -vector.dot(up));
}

/** A vector that was written for "+y is up", turned by the shortest way to a place with that unit `up`. */
export function fromLevel(up: Point3, x: number, y: number, z: number, out: Vector3): Vector3 {
  if (up.y < -0.999999) return out.set(x, -y, -z);
  const along = up.x * x + up.z * z;
  const lean = y - along / (1 + up.y);
  return out.set(x + up.x * lean, up.y * y - along, z + up.z * lean);
}
