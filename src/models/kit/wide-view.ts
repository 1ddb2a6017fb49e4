import { type PerspectiveCamera, Vector3 } from 'three';

/** What is chosen for drawing lasts until the camera has moved so far, m, or turned so far, rad. */
export const VIEW_STEP = 4;
const TURN = Math.PI / 12;

const ahead = new Vector3();
const way = new Vector3();

/** From the middle of the picture to its corners, rad. */
function halfAngle({ projectionMatrix: { elements } }: PerspectiveCamera): number {
  return Math.atan(Math.hypot(1 / elements[0]!, 1 / elements[5]!));
}

/** A cone that holds what a camera sees, and some more, so that choosing by it isn't due in every frame. */
export class WideView {
  private readonly eye = new Vector3(Number.NaN);
  private readonly direction = new Vector3();
  private angle = 0;

  /** Whether the camera still sees nothing beyond it. */
  holds(camera: PerspectiveCamera): boolean {
    const turned = camera.getWorldDirection(ahead).angleTo(this.direction);
    return this.eye.distanceTo(camera.position) < VIEW_STEP && turned + halfAngle(camera) <= this.angle;
  }

  follow(camera: PerspectiveCamera): void {
    this.eye.copy(camera.position);
    camera.getWorldDirection(this.direction);
    this.angle = halfAngle(camera) + TURN;
  }

  /** Whether a ball may come into the picture. */
  shows(middle: Vector3, radius: number): boolean {
    // A cone with its tip so far behind the eye has room for the ball and the step on all sides.
    const back = (radius + VIEW_STEP) / Math.sin(this.angle);
    way.subVectors(middle, this.eye).addScaledVector(this.direction, back);
    return way.dot(this.direction) >= Math.cos(this.angle) * way.length();
  }
}
