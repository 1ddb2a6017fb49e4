import type { Vector3 } from 'three';

/** The ground of a spherical world: where its pictures find up. */
export interface EffectSurface {
  frameAt(point: Vector3): { readonly right: Vector3; readonly up: Vector3; readonly forward: Vector3 };
  upAt(point: Vector3): Vector3;
}

/** Right, up and forward at a place, as one step in world axes; a flat world has them everywhere the same. */
export function offsetFrom(
  surface: EffectSurface | undefined,
  point: Vector3,
  x: number,
  y: number,
  z: number,
  out: Vector3,
): Vector3 {
  if (!surface) return out.set(x, y, z);
  const { right, up, forward } = surface.frameAt(point);
  return out.set(0, 0, 0).addScaledVector(right, x).addScaledVector(up, y).addScaledVector(forward, z);
}
