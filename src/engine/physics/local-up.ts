import { Quaternion, Vec3 } from 'cannon-es';
import type { Point3, Rotation } from '../../math/vectors';
import type { PhysicsHost } from '../contracts/physics-host';
import { quat } from './vectors';

/** Away from the pull of the place: on a spherical world that is another direction everywhere. */
export function upAt(host: PhysicsHost, point: Point3, out: Vec3): Vec3 {
  if (!host.gravityAt) return out.set(0, 1, 0);
  host.gravityAt(point, out).negate(out);
  out.normalize();
  return out;
}

/** The attitude of something that stands at a place, turned by `yaw` about its up; a rotation is taken as it is. */
export function standingAt(host: PhysicsHost, point: Point3, yaw: number | Rotation): Quaternion {
  if (typeof yaw !== 'number') return quat(yaw);
  const vertical = new Vec3(0, 1, 0);
  const tilt = new Quaternion().setFromVectors(vertical, upAt(host, point, new Vec3()));
  return tilt.mult(new Quaternion().setFromAxisAngle(vertical, yaw));
}
