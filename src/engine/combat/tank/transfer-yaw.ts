import { Quaternion, Vector3 } from 'three';

/** What yaw is counted from at a place of a spherical world: unit vectors, at right angles. */
export interface SurfaceHeading {
  readonly up: Vector3;
  readonly forward: Vector3;
}

const tilt = new Quaternion();
const carried = new Vector3();
const side = new Vector3();

/** The yaw that keeps the same heading when the ground's frame changed under the tank. */
export function transferYaw(yaw: number, from: SurfaceHeading | undefined, to: SurfaceHeading): number {
  if (!from) return yaw;
  tilt.setFromUnitVectors(from.up, to.up);
  carried.copy(from.forward).applyQuaternion(tilt).projectOnPlane(to.up).normalize();
  side.crossVectors(carried, to.forward);
  return yaw - Math.atan2(to.up.dot(side), carried.dot(to.forward));
}
