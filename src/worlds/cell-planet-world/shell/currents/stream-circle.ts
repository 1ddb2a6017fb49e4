/** The one great circle of stream, carriers and pump. Its angle is 0 at the north pole, and grows downstream. */

import { Vector3 } from 'three';
import { UP } from '../../../../math/axes';

/** The way of the flow at the north pole. */
export const STREAM_FORWARD: Readonly<Vector3> = new Vector3(-0.45, 0, 0.893).normalize();
/** The normal of the circle's plane. */
export const STREAM_AXIS: Readonly<Vector3> = new Vector3().crossVectors(UP, STREAM_FORWARD).normalize();

/** From the planet's centre. */
export function streamDirection(angle: number, out = new Vector3()): Vector3 {
  return out.copy(UP).multiplyScalar(Math.cos(angle)).addScaledVector(STREAM_FORWARD, Math.sin(angle));
}

/** The way of the flow where a unit direction points, also beside the circle. */
export function streamFlow(direction: Readonly<Vector3>, out = new Vector3()): Vector3 {
  return out.crossVectors(STREAM_AXIS, direction).normalize();
}
