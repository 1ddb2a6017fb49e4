import { type PerspectiveCamera, Quaternion, Vector3 } from 'three';

/** What is chosen for drawing lasts until the camera has moved so far, m, or turned so far, rad. */
export const VIEW_STEP = 4;
const TURN = Math.PI / 12;
/** Nor does it last when the lens shows things so many times as large. */
const ZOOM = 1.5;

const way = new Vector3();

/** A pyramid that holds what a camera sees, and some more, so that choosing by it isn't due in every frame. */
export class WideView {
  private readonly eye = new Vector3(Number.NaN);
  /** Into the axes of the camera that it followed. */
  private readonly turn = new Quaternion();
  /** From the middle of the picture to its right and its upper side, rad. */
  private aside = 0;
  private above = 0;
  private lens = 0;

  /** Whether the camera still sees nothing beyond it. */
  holds({ position, quaternion, projectionMatrix: { elements } }: PerspectiveCamera): boolean {
    if (!(this.eye.distanceTo(position) < VIEW_STEP) || elements[5]! > ZOOM * this.lens) return false;
    for (let corner = 0; corner < 4; corner++) {
      way.set((corner & 1 ? 1 : -1) / elements[0]!, (corner & 2 ? 1 : -1) / elements[5]!, -1);
      if (!this.reaches(way.applyQuaternion(quaternion).applyQuaternion(this.turn), 0)) return false;
    }
    return true;
  }

  follow({ position, quaternion, projectionMatrix: { elements } }: PerspectiveCamera): void {
    this.eye.copy(position);
    this.turn.copy(quaternion).invert();
    this.aside = Math.atan(1 / elements[0]!) + TURN;
    this.above = Math.atan(1 / elements[5]!) + TURN;
    this.lens = elements[5]!;
  }

  /** Whether a ball may come into the picture; always, before there was a camera. */
  shows(middle: Vector3, radius: number): boolean {
    return this.reaches(way.subVectors(middle, this.eye).applyQuaternion(this.turn), radius + VIEW_STEP);
  }

  /** Whether a ball round this place, in the camera's axes, isn't wholly beyond one side. */
  private reaches({ x, y, z }: Vector3, radius: number): boolean {
    const { aside, above } = this;
    return !(
      Math.abs(x) * Math.cos(aside) + z * Math.sin(aside) > radius ||
      Math.abs(y) * Math.cos(above) + z * Math.sin(above) > radius
    );
  }
}
