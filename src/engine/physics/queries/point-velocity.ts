import type { Body } from 'cannon-es';
import type { Point3 } from '../../../math/vectors';

/** How fast a point that is fixed to a body moves through the world, m/s; it stands still without one. */
export function pointVelocity<Out extends { set(x: number, y: number, z: number): unknown }>(
  body: Body | undefined,
  point: Point3,
  out: Out,
): Out {
  if (!body) {
    out.set(0, 0, 0);
    return out;
  }
  const { position, velocity, angularVelocity: spin } = body;
  const x = point.x - position.x;
  const y = point.y - position.y;
  const z = point.z - position.z;
  out.set(
    velocity.x + spin.y * z - spin.z * y,
    velocity.y + spin.z * x - spin.x * z,
    velocity.z + spin.x * y - spin.y * x,
  );
  return out;
}
