import { type Scene, Vector3 } from 'three';
import type { Point3 } from '../../../../math/vectors';
import type { Undergrowth } from '../../../rendering/undergrowth/undergrowth';
import type { QualitySetting } from '../quality-setting';

/** It grows round a point so far from the eye towards the subject, m: behind the tank, turning the view then moves nothing. */
const LEAD = 22;

const focus = new Vector3();

/** The flat map's one undergrowth, which a replay's scene borrows. */
export class SurfaceUndergrowth {
  constructor(
    private readonly undergrowth: Undergrowth,
    private readonly quality: QualitySetting,
  ) {}

  /** Once a frame, when the camera has its place. */
  show(scene: Scene, eye: Vector3, subject: Point3): void {
    const { undergrowth } = this;
    if (undergrowth.root.parent !== scene) scene.add(undergrowth.root);
    undergrowth.update(focus.subVectors(subject, eye).clampLength(0, LEAD).add(eye), this.quality.level);
  }
}
