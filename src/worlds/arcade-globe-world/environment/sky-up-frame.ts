/*
 * Carries one attitude from place to place over a sphere, turning it by the shortest arc from the
 * last up to the new one. The first usable place sets it outright from UP; later ones build on the
 * result before, so it depends on the path taken.
 */
import { Quaternion, Vector3 } from 'three';
import { levelled } from '../../../math/attitude';
import { UP } from '../../../math/axes';
import { clamp } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';

const next = new Vector3();
const axis = new Vector3();
const step = new Quaternion();

/** An attitude whose up follows a place over the sphere and turns as little as it can: driving adds no spin. */
export class SkyUpFrame {
  readonly center = new Vector3();
  readonly up = UP.clone();
  readonly quaternion = new Quaternion();
  initialized = false;

  constructor({ center }: { center?: Point3 } = {}) {
    if (center) this.center.copy(center);
  }

  update(position: Point3, { frozen = false } = {}): Quaternion {
    const { up, quaternion } = this;
    const squared = next.subVectors(position, this.center).lengthSq();
    if (frozen || !Number.isFinite(squared) || squared < 1e-20) return quaternion;
    next.normalize();
    if (this.initialized) quaternion.premultiply(this.stepTo(next));
    else quaternion.setFromUnitVectors(UP, next);
    this.initialized = true;
    // This must follow stepTo, which measures its turn from the old up.
    up.copy(next);
    return quaternion.normalize();
  }

  private stepTo(to: Vector3): Quaternion {
    const { up } = this;
    const sine = axis.crossVectors(up, to).length();
    const cosine = clamp(up.dot(to), -1, 1);
    if (sine > 1e-12) return step.setFromAxisAngle(axis.divideScalar(sine), Math.atan2(sine, cosine));
    if (cosine >= 0) return step.identity();
    // Opposite directions have no cross product to turn about, so the half turn takes its axis
    // from the attitude's own x.
    return step.setFromAxisAngle(levelled(axis.set(1, 0, 0).applyQuaternion(this.quaternion), up).normalize(), Math.PI);
  }
}
