import { type Heightfield, Quaternion, Transform, Vec3 } from 'cannon-es';
import { Vector3 } from 'three';
import { copyPoint } from '../../../math/vectors';
import type { GroundFrame } from '../../contracts/ground-frame';
import { type FieldPoint, isBehindField, sampleField } from './field-surface';
import type { HullData } from './hull-data';
import { type Manifold, NEAR } from './manifold';

/** Over the ground a point this close already stands on it, m. */
const STANDING = 0.018;

/** Whatever stands on the ground stops a point that has sunk in by a hair: nothing fits under a lower gap, m. */
export const HEADROOM = 0.15;

const local = new Vec3();
const earlier = new Vec3();
const down = new Vec3();
const inverse = new Quaternion();
const normal = new Vector3();
const up = new Vector3();
const under: FieldPoint = { z: 0, nx: 0, ny: 0, nz: 1 };

/**
 * Particle against height field. Where a mere point stands on the ground, in the field's frame; cannon-es lets points
 * fall through.
 */
export function pointOnField(
  position: Vec3,
  field: Heightfield,
  fieldPosition: Vec3,
  fieldQuaternion: Quaternion,
  manifold: Manifold,
): void {
  manifold.clear();
  const { x, y, z } = Transform.pointToLocalFrame(fieldPosition, fieldQuaternion, position, local);
  if (!sampleField(field, x, y, under) || z - under.z > STANDING) return;
  const depth = (under.z - z) * under.nz;
  if (!isBehindField(field, depth)) manifold.add(x, y, z, under.nx, under.ny, under.nz, depth);
}

/** The same on a planet's true ground, in the frame of the patch that stands for it. */
export function pointOnPlanet(
  position: Vec3,
  ground: GroundFrame,
  fieldPosition: Vec3,
  fieldQuaternion: Quaternion,
  manifold: Manifold,
): void {
  manifold.clear();
  const altitude = ground.altitude(position);
  if (altitude > STANDING) return;
  const depth = -altitude * ground.normal(position, normal).dot(ground.up(position, up));
  fieldQuaternion.conjugate(inverse);
  position.vsub(fieldPosition, local);
  inverse.vmult(local, local);
  inverse.vmult(copyPoint(normal, down), down);
  manifold.add(local.x, local.y, local.z, down.x, down.y, down.z, depth);
}

/**
 * Where a mere point meets a box or another convex shape: back out through the face that it came in by, even when a thin
 * wall is already half behind it. `pull` is the pull of gravity. The place is relative to the point, in world axes.
 */
export function pointInHull(
  position: Vec3,
  before: Vec3,
  { planes }: HullData,
  hullPosition: Vec3,
  hullQuaternion: Quaternion,
  pull: Vec3,
  manifold: Manifold,
): void {
  manifold.clear();
  hullQuaternion.conjugate(inverse);
  position.vsub(hullPosition, local);
  inverse.vmult(local, local);
  before.vsub(hullPosition, earlier);
  inverse.vmult(earlier, earlier);
  inverse.vmult(pull, down);
  down.normalize();
  let face = -1;
  let height = Number.NEGATIVE_INFINITY;
  let cameIn = false;
  for (let at = 0; at < planes.length; at += 4) {
    const nx = planes[at]!;
    const ny = planes[at + 1]!;
    const nz = planes[at + 2]!;
    const offset = planes[at + 3]! + HEADROOM * Math.max(0, nx * down.x + ny * down.y + nz * down.z);
    const over = nx * local.x + ny * local.y + nz * local.z - offset;
    if (over > NEAR) return;
    const wasOutside = nx * earlier.x + ny * earlier.y + nz * earlier.z > offset;
    if ((cameIn && !wasOutside) || (wasOutside === cameIn && over <= height)) continue;
    face = at;
    height = over;
    cameIn = wasOutside;
  }
  local.set(planes[face]!, planes[face + 1]!, planes[face + 2]!);
  hullQuaternion.vmult(local, local);
  const { x, y, z } = local;
  manifold.add(-x * height, -y * height, -z * height, -x, -y, -z, -height);
}
