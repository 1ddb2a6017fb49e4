import { Vector3 } from 'three';

/** The turn by which any number of things spread evenly round an axis, rad. */
export const GOLDEN_ANGLE = 2.399963229728653;

/** One of `count` directions that share the sphere evenly, from +y down. `twist` turns them all about y, rad. */
export function fibonacciDirection(index: number, count: number, twist = 0, out = new Vector3()): Vector3 {
  const y = 1 - (2 * (index + 0.5)) / count;
  const ring = Math.sqrt(1 - y * y);
  const angle = GOLDEN_ANGLE * index + twist;
  return out.set(Math.cos(angle) * ring, y, Math.sin(angle) * ring);
}
