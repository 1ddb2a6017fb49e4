import { type PerspectiveCamera, type Scene, Vector3 } from 'three';
import type { Point3 } from '../../../../math/vectors';
import type { Meadow } from '../../../flat-world/ground/drawing/meadow';
import type { LandFlora } from '../../../flat-world/scenery/land-flora/land-flora';
import type { QualitySetting } from '../quality-setting';

/** It grows round a point so far from the eye towards the subject, m: behind the tank, turning the view then moves nothing. */
const LEAD = 22;

const focus = new Vector3();

/** Keeps the flat map's undergrowth and grass round what is looked at, in the game and in a replay. */
export class SurfaceUndergrowth {
  constructor(
    private readonly flora: LandFlora,
    private readonly meadow: Meadow,
    private readonly quality: QualitySetting,
  ) {}

  /** Once a frame, when the camera has its place. */
  show(scene: Scene, camera: PerspectiveCamera, subject: Point3): void {
    focus.subVectors(subject, camera.position).clampLength(0, LEAD).add(camera.position);
    this.flora.show(scene, focus, this.quality.level, camera);
    this.meadow.update(camera.position, this.quality.level, camera);
  }
}
