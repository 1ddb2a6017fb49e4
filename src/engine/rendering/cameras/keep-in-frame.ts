import { MathUtils, Vector3 } from 'three';
import { clamp } from '../../../math/scalars';

interface View {
  eye: Vector3;
  /** What it looks at. */
  gaze: Vector3;
  up: Vector3;
  /** Degrees, from top to bottom. */
  field: number;
  /** Width by height. */
  aspect: number;
}

/** What is kept in the frame stays within this share of the way from its middle to its edge. */
const FRAMED = 0.8;

const ahead = new Vector3();
const toSubject = new Vector3();
const right = new Vector3();
const square = new Vector3();

/** Turns the gaze, no farther than it must, until a point is seen. An upright phone sees far less to its sides. */
export function keepInFrame(subject: Vector3, { eye, gaze, up, field, aspect }: View): void {
  const edge = FRAMED * Math.tan(MathUtils.degToRad(field / 2));
  ahead.subVectors(gaze, eye);
  toSubject.subVectors(subject, eye);
  // About the upright first, so that the horizon stays level.
  right.crossVectors(ahead, up).normalize();
  square.crossVectors(up, right);
  ahead.applyAxisAngle(up, -angleBeyond(edge * aspect, right, square));
  right.crossVectors(ahead, up).normalize();
  square.crossVectors(right, ahead).normalize();
  ahead.applyAxisAngle(right, angleBeyond(edge, square, ahead));
  gaze.addVectors(eye, ahead);
}

/** How far the subject lies beyond an edge on this side of the way forward, or below zero on the other, rad. */
function angleBeyond(edge: number, side: Vector3, forward: Vector3): number {
  const angle = Math.atan2(toSubject.dot(side), toSubject.dot(forward) / forward.length());
  const most = Math.atan(edge);
  return angle - clamp(angle, -most, most);
}
