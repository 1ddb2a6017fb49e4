import { Box, type ConvexPolyhedron, Vec3 } from 'cannon-es';
import { BOX_FACES, boxCorners } from '../bodies/block-shape';

declare module 'cannon-es' {
  interface Shape {
    /** Kept by `groundProbes`. */
    probes?: Float64Array;
  }
}

/** A ridge of the ground can't hide between two points that are this close, m. */
const SPACING = 1.5;

/** The points of a shape that are tested against the ground: corners, and more along edges and faces that are long. */
export function groundProbes(shape: Box | ConvexPolyhedron): Float64Array {
  shape.probes ??= spreadPoints(shape);
  return shape.probes;
}

function spreadPoints(shape: Box | ConvexPolyhedron): Float64Array {
  const vertices = shape instanceof Box ? boxCorners(shape.halfExtents) : shape.vertices;
  const points = [...vertices];
  if (shape.boundingSphereRadius > SPACING / 2) {
    for (const face of shape instanceof Box ? BOX_FACES : shape.faces) points.push(...pointsOfFace(face, vertices));
  }
  return new Float64Array(points.flatMap(({ x, y, z }) => [x, y, z]));
}

function* pointsOfFace(face: readonly number[], vertices: readonly Vec3[]): Iterable<Vec3> {
  const corners = face.map((index) => vertices[index]!);
  const middle = new Vec3();
  for (const corner of corners) middle.addScaledVector(1 / corners.length, corner, middle);
  if (corners.some((corner) => corner.distanceTo(middle) > SPACING)) yield middle;
  for (const [index, corner] of corners.entries()) {
    const next = (index + 1) % corners.length;
    // Each edge belongs to two faces, which walk it in opposite directions.
    if (face[index]! < face[next]!) yield* pointsBetween(corner, corners[next]!);
    yield* pointsBetween(middle, corner);
  }
}

function* pointsBetween(from: Vec3, to: Vec3): Iterable<Vec3> {
  const gaps = Math.ceil(from.distanceTo(to) / SPACING);
  for (let step = 1; step < gaps; step++) {
    const between = new Vec3();
    from.lerp(to, step / gaps, between);
    yield between;
  }
}
