import { type Box, type Heightfield, type Quaternion, type Sphere, Transform, Vec3 } from 'cannon-es';
import { type FieldPoint, isBehindField, sampleField } from './field-surface';
import { type Manifold, NEAR } from './manifold';

const local = new Vec3();
const under: FieldPoint = { z: 0, nx: 0, ny: 0, nz: 1 };

/**
 * Sphere against height field, by triangle planes. Where a sphere lies in the ground. It rests on the planes of the
 * triangles below it and never on their edges, so that a boulder rolls over the seams without a bump. Points lie on the
 * sphere, in the field's frame; normals point up.
 */
export function sphereOnField(
  { radius }: Sphere,
  field: Heightfield,
  position: Vec3,
  fieldPosition: Vec3,
  fieldQuaternion: Quaternion,
  manifold: Manifold,
): void {
  manifold.clear();
  Transform.pointToLocalFrame(fieldPosition, fieldQuaternion, position, local);
  if (local.z - radius - NEAR > (field.maxValue ?? 0)) return;
  rest(field, radius, local.x, local.y, manifold);
  // In a valley or beside a cliff the ground also touches from the side.
  for (let side = 0; side < 4; side++) {
    const reach = side < 2 ? radius : -radius;
    rest(field, radius, local.x + (side % 2 ? reach : 0), local.y + (side % 2 ? 0 : reach), manifold);
  }
}

/** The plane of the triangle under (x, y), unless it is one that the sphere rests on already. */
function rest(field: Heightfield, radius: number, x: number, y: number, manifold: Manifold): void {
  if (!sampleField(field, x, y, under)) return;
  const { nx, ny, nz } = under;
  const height = (local.x - x) * nx + (local.y - y) * ny + (local.z - under.z) * nz;
  const depth = radius - height;
  if (depth <= -NEAR || isBehindField(field, -height)) return;
  const footX = local.x - nx * height;
  const footY = local.y - ny * height;
  // A plane counts only where its own triangle lies under the centre of the sphere.
  const isOwn = manifold.count === 0 || (sampleField(field, footX, footY, under) && under.nx === nx && under.ny === ny);
  if (!isOwn) return;
  for (let at = 0; at < manifold.count; at++) if (manifold.nx[at] === nx && manifold.ny[at] === ny) return;
  manifold.add(local.x - nx * radius, local.y - ny * radius, local.z - nz * radius, nx, ny, nz, depth);
}

/**
 * Where a sphere meets a box: the normal points from the sphere to the box, the point lies on the box, relative to the
 * centre of the sphere in world axes.
 */
export function sphereInBox(
  { radius }: Sphere,
  { halfExtents }: Box,
  position: Vec3,
  boxPosition: Vec3,
  boxQuaternion: Quaternion,
  manifold: Manifold,
): void {
  manifold.clear();
  const { x, y, z } = Transform.pointToLocalFrame(boxPosition, boxQuaternion, position, local);
  const px = Math.min(Math.max(x, -halfExtents.x), halfExtents.x);
  const py = Math.min(Math.max(y, -halfExtents.y), halfExtents.y);
  const pz = Math.min(Math.max(z, -halfExtents.z), halfExtents.z);
  const distance = Math.hypot(x - px, y - py, z - pz);
  if (distance >= radius + NEAR) return;
  if (distance === 0) {
    leaveBox(halfExtents, radius, boxQuaternion, manifold);
    return;
  }
  local.set(px - x, py - y, pz - z);
  boxQuaternion.vmult(local, local);
  const { x: nx, y: ny, z: nz } = local;
  manifold.add(nx, ny, nz, nx / distance, ny / distance, nz / distance, radius - distance);
}

/** The centre of the sphere is inside: out through the nearest face. */
function leaveBox(halfExtents: Vec3, radius: number, boxQuaternion: Quaternion, manifold: Manifold): void {
  const toX = halfExtents.x - Math.abs(local.x);
  const toY = halfExtents.y - Math.abs(local.y);
  const toZ = halfExtents.z - Math.abs(local.z);
  const least = Math.min(toX, toY, toZ);
  if (least === toX) local.set(Math.sign(local.x || 1), 0, 0);
  else if (least === toY) local.set(0, Math.sign(local.y || 1), 0);
  else local.set(0, 0, Math.sign(local.z || 1));
  boxQuaternion.vmult(local, local);
  const { x, y, z } = local;
  manifold.add(x * least, y * least, z * least, -x, -y, -z, radius + least);
}
