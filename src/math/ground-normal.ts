import type { Point3 } from './vectors';

/** The unit normal of the ground under a point, by its heights `reach` metres away on four sides. */
export function groundNormal<T extends Point3>(
  height: (x: number, z: number, y: number) => number,
  { x, y, z }: Point3,
  reach: number,
  out: T,
): T {
  const across = height(x - reach, z, y) - height(x + reach, z, y);
  const along = height(x, z - reach, y) - height(x, z + reach, y);
  const length = Math.hypot(across, 2 * reach, along);
  out.x = across / length;
  out.y = (2 * reach) / length;
  out.z = along / length;
  return out;
}
