import { Quaternion, Vec3 } from 'cannon-es';
import type { Point3, Rotation } from '../../math/vectors';

/** A new cannon-es vector; for building things, not for what runs in every step. */
export function vec({ x, y, z }: Point3): Vec3 {
  return new Vec3(x, y, z);
}

/** Adds to a body's force, torque or velocity from a vector of either library. */
export function addScaled(sum: Vec3, { x, y, z }: Point3, factor = 1): void {
  sum.x += x * factor;
  sum.y += y * factor;
  sum.z += z * factor;
}

export function quat({ x, y, z, w }: Rotation): Quaternion {
  return new Quaternion(x, y, z, w);
}
