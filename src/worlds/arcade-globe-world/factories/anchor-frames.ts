import { Quaternion, Vector3 } from 'three';
import type { FlatPose, Pose } from '../../../engine/contracts/structure-context';
import type { ChartFrame } from '../../../engine/library';
import { UP } from '../../../math/axes';
import type { GlobeSurface } from '../ground/globe-surface';

const yawTurn = (yaw: number): Quaternion => new Quaternion().setFromAxisAngle(UP, yaw);

/** Where a pose of the flat map stands on the globe. */
export function sourceAnchorFrame(surface: GlobeSurface, { x, y, z, yaw = 0 }: FlatPose): ChartFrame {
  if (![x, y, z, yaw].every(Number.isFinite)) throw new Error('Finite actual source anchor is required');
  return surface.originalFrame({ position: [x, y, z], quaternion: yawTurn(yaw).toArray() });
}

/** The same for what must keep its place beside an anchor, however the chart draws the ground between them together. */
export function groupAnchorPose(surface: GlobeSurface, anchor: FlatPose, pose: FlatPose): Pose {
  const frame = sourceAnchorFrame(surface, anchor);
  const turn = frame.quaternion.multiply(yawTurn(-(anchor.yaw ?? 0)));
  return {
    position: new Vector3().subVectors(pose, anchor).applyQuaternion(turn).add(frame.position),
    quaternion: turn.multiply(yawTurn(pose.yaw ?? 0)),
  };
}
