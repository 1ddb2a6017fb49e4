import { Matrix4, type Object3D, Quaternion, Vector3 } from 'three';
import type { Point3 } from '../../../../math/vectors';
import type { SphericalSurface } from '../../../contracts/spherical-surface';

/** The flat world's water lies at height 0; a context with a surface is that of a spherical world. */
type Ground = { surface?: SphericalSurface };

const forward = new Vector3();
const right = new Vector3();
const above = new Vector3();
const axes = new Matrix4();

/** The direction away from the ground at a place, that long. */
export function scaledUp({ surface }: Ground, point: Point3, length: number, out = new Vector3()): Vector3 {
  return surface ? surface.upAt(point, out).multiplyScalar(length) : out.set(0, length, 0);
}

/** Metres above the water; ∞ where a sphere has none. */
export function waterSignedDistance({ surface }: Ground, point: Point3): number {
  return surface ? (surface.waterAt?.(point)?.signedDistance ?? Number.POSITIVE_INFINITY) : point.y;
}

/** The place of the water's surface at a point, and so many metres above it. */
export function onWaterSurface({ surface }: Ground, point: Point3, offset = 0, out = new Vector3()): Vector3 {
  out.copy(point);
  if (!surface) return out.setY(offset);
  const water = surface.waterAt?.(point);
  return water ? out.addScaledVector(water.normal, offset - water.signedDistance) : out;
}

export function toLocalPoint(object: Object3D, point: Point3, out = new Vector3()): Vector3 {
  object.updateWorldMatrix(true, false);
  return object.worldToLocal(out.copy(point));
}

/** The attitude of something that stands on a rail and looks along it, or with −1 against it. */
export function routeFrame(sample: { tangent: Vector3; up: Vector3 }, sign = 1, out = new Quaternion()): Quaternion {
  forward.copy(sample.tangent).multiplyScalar(sign).normalize();
  right.crossVectors(sample.up, forward).normalize();
  above.crossVectors(forward, right).normalize();
  return out.setFromRotationMatrix(axes.makeBasis(right, above, forward));
}
