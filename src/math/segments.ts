import { Vector3 } from 'three';
import { clamp } from './scalars';
import type { Point3 } from './vectors';

const start = new Vector3();
const way = new Vector3();
const span = { enter: 0, leave: 0 };

/** Whether the segment a–b comes as close to a point as the radius. */
export function segmentWithinRadius(a: Point3, b: Point3, point: Point3, radius: number): boolean {
  const x = b.x - a.x;
  const y = b.y - a.y;
  const z = b.z - a.z;
  const length = x * x + y * y + z * z;
  const reached = (point.x - a.x) * x + (point.y - a.y) * y + (point.z - a.z) * z;
  const share = length > 0 ? clamp(reached / length, 0, 1) : 0;
  const dx = a.x + x * share - point.x;
  const dy = a.y + y * share - point.y;
  const dz = a.z + z * share - point.z;
  return dx * dx + dy * dy + dz * dz <= radius * radius;
}

/**
 * Where the line through a and b enters and leaves an ellipsoid that lies along the axes, as shares of a–b; undefined
 * when it misses. The next call reuses the answer.
 */
export function lineThroughEllipsoid(
  a: Point3,
  b: Point3,
  centre: Point3,
  radii: Vector3,
): Readonly<typeof span> | undefined {
  start.subVectors(a, centre).divide(radii);
  const square = way.subVectors(b, a).divide(radii).lengthSq();
  const half = start.dot(way);
  const discriminant = half * half - square * (start.lengthSq() - 1);
  if (square < 1e-10 || discriminant < 0) return undefined;
  span.enter = (-half - Math.sqrt(discriminant)) / square;
  span.leave = (-half + Math.sqrt(discriminant)) / square;
  return span;
}
