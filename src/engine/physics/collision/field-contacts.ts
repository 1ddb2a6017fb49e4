import { type Box, type ConvexPolyhedron, type Heightfield, Quaternion, Vec3 } from 'cannon-es';
import { type FieldPoint, isBehindField, sampleField } from './field-surface';
import { groundProbes } from './ground-probes';
import { type Manifold, NEAR } from './manifold';

const under: FieldPoint = { z: 0, nx: 0, ny: 0, nz: 1 };
const inverse = new Quaternion();
const turn = new Quaternion();
const offset = new Vec3();

/**
 * Convex shape against height field, by sampling its probe points. Gathers where a convex shape stands in the ground,
 * in the field's frame. cannon-es tests the shape against a prism under every triangle instead: slower by far, and
 * boxes catch on the seams of flat ground.
 */
export function meetField(
  shape: Box | ConvexPolyhedron,
  position: Vec3,
  quaternion: Quaternion,
  field: Heightfield,
  fieldPosition: Vec3,
  fieldQuaternion: Quaternion,
  manifold: Manifold,
): void {
  manifold.clear();
  fieldQuaternion.conjugate(inverse);
  position.vsub(fieldPosition, offset);
  inverse.vmult(offset, offset);
  if (offset.z - shape.boundingSphereRadius - NEAR > (field.maxValue ?? 0)) return;
  const probes = groundProbes(shape);
  inverse.mult(quaternion, turn);
  const { x: qx, y: qy, z: qz, w: qw } = turn;
  for (let at = 0; at < probes.length; at += 3) {
    const px = probes[at]!;
    const py = probes[at + 1]!;
    const pz = probes[at + 2]!;
    const ix = qw * px + qy * pz - qz * py;
    const iy = qw * py + qz * px - qx * pz;
    const iz = qw * pz + qx * py - qy * px;
    const iw = -qx * px - qy * py - qz * pz;
    const x = ix * qw - iw * qx - iy * qz + iz * qy + offset.x;
    const y = iy * qw - iw * qy - iz * qx + ix * qz + offset.y;
    const z = iz * qw - iw * qz - ix * qy + iy * qx + offset.z;
    if (!sampleField(field, x, y, under)) continue;
    const depth = (under.z - z) * under.nz;
    if (depth <= -NEAR || isBehindField(field, depth)) continue;
    const point = manifold.next();
    manifold.x[point] = x;
    manifold.y[point] = y;
    manifold.z[point] = z;
    manifold.nx[point] = under.nx;
    manifold.ny[point] = under.ny;
    manifold.nz[point] = under.nz;
    manifold.depth[point] = depth;
  }
}
