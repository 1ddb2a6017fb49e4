import { type Box, type ConvexPolyhedron, Quaternion, Shape, type Sphere, Vec3 } from 'cannon-es';

/**
 * Where a segment passes through a convex shape: shares of its length, below 0 or above 1 when that face lies outside
 * the segment, and the unit normals of the two faces in the shape's own frame.
 */
export class Crossing {
  enter = 0;
  leave = 0;
  enterX = 0;
  enterY = 0;
  enterZ = 0;
  leaveX = 0;
  leaveY = 0;
  leaveZ = 0;
}

function crossBox(box: Box, { x, y, z }: Vec3, { x: dx, y: dy, z: dz }: Vec3, out: Crossing): boolean {
  const { halfExtents } = box;
  let enter = Number.NEGATIVE_INFINITY;
  let leave = Number.POSITIVE_INFINITY;
  let enterAxis = 0;
  let leaveAxis = 0;
  for (let axis = 0; axis < 3; axis++) {
    const from = axis === 0 ? x : axis === 1 ? y : z;
    const step = axis === 0 ? dx : axis === 1 ? dy : dz;
    const half = axis === 0 ? halfExtents.x : axis === 1 ? halfExtents.y : halfExtents.z;
    if (step === 0) {
      if (Math.abs(from) > half) return false;
      continue;
    }
    const near = (step > 0 ? -half - from : half - from) / step;
    const far = (step > 0 ? half - from : -half - from) / step;
    if (near > enter) {
      enter = near;
      enterAxis = axis;
    }
    if (far < leave) {
      leave = far;
      leaveAxis = axis;
    }
  }
  if (enter > leave || leave < 0 || enter > 1) return false;
  out.enter = enter;
  out.leave = leave;
  out.enterX = enterAxis === 0 ? -Math.sign(dx) : 0;
  out.enterY = enterAxis === 1 ? -Math.sign(dy) : 0;
  out.enterZ = enterAxis === 2 ? -Math.sign(dz) : 0;
  out.leaveX = leaveAxis === 0 ? Math.sign(dx) : 0;
  out.leaveY = leaveAxis === 1 ? Math.sign(dy) : 0;
  out.leaveZ = leaveAxis === 2 ? Math.sign(dz) : 0;
  return true;
}

function crossSphere(sphere: Sphere, { x, y, z }: Vec3, { x: dx, y: dy, z: dz }: Vec3, out: Crossing): boolean {
  const { radius } = sphere;
  const a = dx * dx + dy * dy + dz * dz;
  const half = x * dx + y * dy + z * dz;
  const inside = half * half - a * (x * x + y * y + z * z - radius * radius);
  if (a === 0 || inside < 0) return false;
  const root = Math.sqrt(inside);
  out.enter = (-half - root) / a;
  out.leave = (-half + root) / a;
  if (out.leave < 0 || out.enter > 1) return false;
  out.enterX = (x + dx * out.enter) / radius;
  out.enterY = (y + dy * out.enter) / radius;
  out.enterZ = (z + dz * out.enter) / radius;
  out.leaveX = (x + dx * out.leave) / radius;
  out.leaveY = (y + dy * out.leave) / radius;
  out.leaveZ = (z + dz * out.leave) / radius;
  return true;
}

function crossHull(hull: ConvexPolyhedron, { x, y, z }: Vec3, { x: dx, y: dy, z: dz }: Vec3, out: Crossing): boolean {
  const { faces, faceNormals, vertices } = hull;
  let enter = Number.NEGATIVE_INFINITY;
  let leave = Number.POSITIVE_INFINITY;
  for (let face = 0; face < faces.length; face++) {
    const normal = faceNormals[face];
    const corner = vertices[faces[face]?.[0] ?? -1];
    if (!normal || !corner) continue;
    const gap = normal.x * (corner.x - x) + normal.y * (corner.y - y) + normal.z * (corner.z - z);
    const closing = normal.x * dx + normal.y * dy + normal.z * dz;
    if (closing === 0) {
      if (gap < 0) return false;
      continue;
    }
    const share = gap / closing;
    if (closing < 0 && share > enter) {
      enter = share;
      out.enterX = normal.x;
      out.enterY = normal.y;
      out.enterZ = normal.z;
    } else if (closing > 0 && share < leave) {
      leave = share;
      out.leaveX = normal.x;
      out.leaveY = normal.y;
      out.leaveZ = normal.z;
    }
  }
  out.enter = enter;
  out.leave = leave;
  return enter <= leave && leave >= 0 && enter <= 1;
}

const start = new Vec3();
const step = new Vec3();
const inverse = new Quaternion();

/**
 * A segment through any solid shape, both given in the frame of the body that carries it. Height fields and planes
 * are surfaces, not solids, and never cross.
 */
export function crossShape(
  shape: Shape,
  offset: Vec3,
  orientation: Quaternion,
  from: Vec3,
  along: Vec3,
  out: Crossing,
): boolean {
  orientation.conjugate(inverse);
  from.vsub(offset, start);
  inverse.vmult(start, start);
  inverse.vmult(along, step);
  switch (shape.type) {
    case Shape.types.BOX:
      return crossBox(shape as Box, start, step, out);
    case Shape.types.SPHERE:
      return crossSphere(shape as Sphere, start, step, out);
    case Shape.types.CONVEXPOLYHEDRON:
    case Shape.types.CYLINDER:
      return crossHull(shape as ConvexPolyhedron, start, step, out);
    default:
      return false;
  }
}
