import { MathUtils, Vector3 } from 'three';
import { clamp, eased } from '../../../math/scalars';

interface View {
  eye: Vector3;
  /** What it looks at. */
  gaze: Vector3;
  up: Vector3;
  /** Degrees, from top to bottom. */
  field: number;
  /** Width by height. */
  aspect: number;
  /** Panels lie over the upper part of the frame, and controls for the thumbs over the lower. */
  touch: boolean;
}

/** What is kept in the frame stays within these shares of the way from its middle to its edges. */
const FRAMED = { aside: 0.8, below: 0.8, above: 0.8 };
const FRAMED_ON_TOUCH = { aside: 0.8, below: 0.6, above: 0.25 };

/** How fast the gaze gives way to the subject, and returns, 1/s. */
const PACE = 5;

const ahead = new Vector3();
const toSubject = new Vector3();
const right = new Vector3();
const square = new Vector3();
const kept = new Vector3();

/** Gives way to a subject only while it has to. Switched on and off, that would throw the picture about at every wall. */
export class FrameKeeper {
  /** 0..1 */
  private share = 0;

  /** After a cut nothing is owed to the last frame. */
  keep(subject: Vector3, view: View, { isNeeded, isCut, dt }: { isNeeded: boolean; isCut: boolean; dt: number }): void {
    this.share += (Number(isNeeded) - this.share) * (isCut ? 1 : eased(PACE, dt));
    keepInFrame(subject, { ...view, gaze: kept.copy(view.gaze) });
    view.gaze.lerp(kept, this.share);
  }
}

/** Turns the gaze, no farther than it must, until a point is seen. An upright phone sees far less to its sides. */
function keepInFrame(subject: Vector3, { eye, gaze, up, field, aspect, touch }: View): void {
  const framed = touch ? FRAMED_ON_TOUCH : FRAMED;
  const half = Math.tan(MathUtils.degToRad(field / 2));
  const aside = framed.aside * half * aspect;
  ahead.subVectors(gaze, eye);
  toSubject.subVectors(subject, eye);
  // About the upright first, so that the horizon stays level.
  right.crossVectors(ahead, up).normalize();
  square.crossVectors(up, right);
  ahead.applyAxisAngle(up, -angleBeyond(right, square, aside, aside));
  right.crossVectors(ahead, up).normalize();
  square.crossVectors(right, ahead).normalize();
  ahead.applyAxisAngle(right, angleBeyond(square, ahead, framed.below * half, framed.above * half));
  gaze.addVectors(eye, ahead);
}

/**
 * The angle by which the subject lies beyond an edge, positive towards `side`. The edges are tangents from the way
 * forward: `against` on the far side, `along` on this one.
 */
function angleBeyond(side: Vector3, forward: Vector3, against: number, along: number): number {
  const angle = Math.atan2(toSubject.dot(side), toSubject.dot(forward) / forward.length());
  return angle - clamp(angle, -Math.atan(against), Math.atan(along));
}
