/** Walking on a sphere. Places are unit directions from its centre; lengths are m of arc at the given radius. */

import { Vector3 } from 'three';
import { levelled } from '../../../math/attitude';
import { FORWARD } from '../../../math/axes';
import { clamp, flatLength } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';
import { surfaceFrame, type TangentBasis } from '../../planet-trajectory';

const along = new Vector3();

export function arcBetween(a: Readonly<Point3>, b: Readonly<Point3>, radius: number): number {
  return Math.acos(clamp(a.x * b.x + a.y * b.y + a.z * b.z, -1, 1)) * radius;
}

/** Along the great circle that leaves `from` by a unit tangent. `out` may be either of them. */
export function arcStep(
  from: Readonly<Point3>,
  tangent: Readonly<Point3>,
  length: number,
  radius: number,
  out = new Vector3(),
): Vector3 {
  const angle = length / radius;
  along.copy(tangent).multiplyScalar(Math.sin(angle));
  return out.copy(from).multiplyScalar(Math.cos(angle)).add(along).normalize();
}

/** The unit tangent at a unit `up` that comes nearest to a vector. `out` may be that vector. */
export function levelHeading(vector: Readonly<Point3>, up: Readonly<Point3>, out = new Vector3()): Vector3 {
  if (levelled(out.copy(vector), up).lengthSq() > 1e-12) return out.normalize();
  return out.copy(surfaceFrame(up, FORWARD).forward);
}

/** The frame round a unit normal whose `forward` comes nearest to the reference. */
export function basisAbout(normal: Vector3, reference: Readonly<Vector3>): TangentBasis {
  const right = normal.clone().cross(reference).normalize();
  return { normal, right, forward: right.clone().cross(normal).normalize() };
}

/**
 * The direction that lies u m along a frame's `right` and v m along its `forward`; a terrain gives its ground. The two
 * axes may lie in a slope: the way is levelled, or the arc would come out short.
 */
export function directionAt(frame: TangentBasis, u: number, v: number, radius: number, out = new Vector3()): Vector3 {
  const arc = flatLength(u, v);
  if (arc < 1e-8) return out.copy(frame.normal);
  out.copy(frame.right).multiplyScalar(u).addScaledVector(frame.forward, v);
  return arcStep(frame.normal, levelHeading(out, frame.normal, out), arc, radius, out);
}
