import { Vector3 } from 'three';
import { fromLevel } from '../../math/attitude';
import { UP } from '../../math/axes';
import type { SphericalSurface } from '../contracts/spherical-surface';

/** All that smoke asks of a spherical world's ground. */
export type EffectSurface = Pick<SphericalSurface, 'upAt'>;

const up = new Vector3();

/** A step that was written for "+y is up", in world axes at a place; a flat world has no surface. */
export function offsetFrom(
  surface: EffectSurface | undefined,
  point: Vector3,
  x: number,
  y: number,
  z: number,
  out: Vector3,
): Vector3 {
  return fromLevel(surface?.upAt(point, up) ?? UP, x, y, z, out);
}
