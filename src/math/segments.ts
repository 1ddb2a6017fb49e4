import { clamp } from './scalars';
import type { Point3 } from './vectors';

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
