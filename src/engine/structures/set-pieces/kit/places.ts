import { type Object3D, Vector3 } from 'three';
import type { Point3 } from '../../../../math/vectors';
import { type GroundedContext, groundOf, seaOf } from '../../../ground-frame/ground-of';

/** The direction away from the ground at a place, that long. */
export function scaledUp(ctx: GroundedContext, point: Point3, length: number, out = new Vector3()): Vector3 {
  return groundOf(ctx).up(point, out).multiplyScalar(length);
}

/** Metres above the water; ∞ where a sphere has none. */
export function waterSignedDistance(ctx: GroundedContext, point: Point3): number {
  return seaOf(ctx).water(point)?.signedDistance ?? Number.POSITIVE_INFINITY;
}

/** The place of the water's surface at a point, and so many metres above it. Without water the point stays. */
export function onWaterSurface(ctx: GroundedContext, point: Point3, offset = 0, out = new Vector3()): Vector3 {
  const water = seaOf(ctx).water(point);
  out.copy(point);
  return water ? out.addScaledVector(water.normal, offset - water.signedDistance) : out;
}

export function toLocalPoint(object: Object3D, point: Point3, out = new Vector3()): Vector3 {
  object.updateWorldMatrix(true, false);
  return object.worldToLocal(out.copy(point));
}
