import { Box, type ConvexPolyhedron, type Heightfield, Quaternion, Vec3 } from 'cannon-es';
import { type FieldPoint, sampleField } from './field-surface';
import type { Manifold } from './manifold';

declare module 'cannon-es' {
  interface Shape {
    /** Points that are tested against the ground, kept by `groundProbes`. */
    probes?: Float64Array;
  }
}

/** A ridge of the ground can't hide between two points that are this close, m. */
const SPACING = 1.5;

const under: FieldPoint = { z: 0, nx: 0, ny: 0, nz: 1 };
const inverse = new Quaternion();
const turn = new Quaternion();
const offset = new Vec3();

/** Corners, and on long edges and wide faces points between them. */
export function groundProbes(shape: Box | ConvexPolyhedron): Float64Array {
  if (shape.probes) return shape.probes;
  const { vertices, faces } = shape instanceof Box ? shape.convexPolyhedronRepresentation : shape;
  const points = vertices.map((vertex) => vertex.clone());
  const spread = (from: Vec3, to: Vec3): void => {
    const gaps = Math.ceil(from.distanceTo(to) / SPACING);
    for (let step = 1; step < gaps; step++) {
      const between = new Vec3();
      from.lerp(to, step / gaps, between);
      points.push(between);
    }
  };
  for (const face of faces) {
    const corners = face.map((index) => vertices[index] as Vec3);
    const middle = new Vec3();
    for (const corner of corners) middle.addScaledVector(1 / corners.length, corner, middle);
    for (const [index, corner] of corners.entries()) {
      const next = (index + 1) % corners.length;
      // Each edge belongs to two faces, which walk it in opposite directions.
      if ((face[index] as number) < (face[next] as number)) spread(corner, corners[next] as Vec3);
      spread(middle, corner);
    }
    if (corners.some((corner) => corner.distanceTo(middle) > SPACING)) points.push(middle);
  }
  shape.probes = new Float64Array(points.flatMap(({ x, y, z }) => [x, y, z]));
  return shape.probes;
}

/**
 * Gathers where a convex shape stands in the ground, in the field's frame. The engine tests the shape against a prism
 * under every triangle instead: slower by far, and boxes catch on the seams of flat ground.
 */
export function meetField(
  probes: Float64Array,
  radius: number,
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
  if (offset.z - radius > (field.maxValue ?? 0)) return;
  inverse.mult(quaternion, turn);
  const { x: qx, y: qy, z: qz, w: qw } = turn;
  for (let at = 0; at < probes.length; at += 3) {
    const px = probes[at] as number;
    const py = probes[at + 1] as number;
    const pz = probes[at + 2] as number;
    const ix = qw * px + qy * pz - qz * py;
    const iy = qw * py + qz * px - qx * pz;
    const iz = qw * pz + qx * py - qy * px;
    const iw = -qx * px - qy * py - qz * pz;
    const x = ix * qw - iw * qx - iy * qz + iz * qy + offset.x;
    const y = iy * qw - iw * qy - iz * qx + ix * qz + offset.y;
    const z = iz * qw - iw * qz - ix * qy + iy * qx + offset.z;
    if (!sampleField(field, x, y, under)) continue;
    const depth = (under.z - z) * under.nz;
    if (depth > 0) manifold.add(x, y, z, under.nx, under.ny, under.nz, depth);
  }
}
