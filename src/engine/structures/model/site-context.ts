import { type Object3D, Quaternion, Vector3 } from 'three';
import { UP } from '../../../math/axes';
import type { FlatPose, Pose, StructureContext } from '../../contracts/structure-context';

/** What builders of a whole site get on top: the way in and out of the site's own frame. */
interface SiteFrame {
  pose: Pose;
  toWorld(point: Vector3, out?: Vector3): Vector3;
  toLocal(point: Vector3, out?: Vector3): Vector3;
  toWorldVector(direction: Vector3, out?: Vector3): Vector3;
}

/** Puts an object where a site says, under the frame of a parent site when there is one. */
export function placeOnPose(
  object: Object3D,
  { x = 0, y = 0, z = 0, yaw = 0 }: Partial<FlatPose>,
  parent?: Pose,
): void {
  object.position.set(x, y, z);
  object.quaternion.setFromAxisAngle(UP, yaw);
  if (!parent) return;
  object.position.applyQuaternion(parent.quaternion).add(parent.position);
  object.quaternion.premultiply(parent.quaternion);
}

/** Structures built with the returned context stand in the given frame. */
export function siteContext<Context extends StructureContext>(ctx: Context, frame: Pose): Context & SiteFrame {
  const position = new Vector3().copy(frame.position);
  const quaternion = new Quaternion().copy(frame.quaternion);
  const inverse = quaternion.clone().invert();
  return {
    ...ctx,
    pose: { position, quaternion },
    toWorld: (point, out = new Vector3()) => out.copy(point).applyQuaternion(quaternion).add(position),
    toLocal: (point, out = new Vector3()) => out.copy(point).sub(position).applyQuaternion(inverse),
    toWorldVector: (direction, out = new Vector3()) => out.copy(direction).applyQuaternion(quaternion),
  };
}
