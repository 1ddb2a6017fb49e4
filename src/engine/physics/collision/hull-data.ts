import { Box, ConvexPolyhedron, Vec3 } from 'cannon-es';
import { BOX_FACES, boxCorners } from '../bodies/block-shape';

declare module 'cannon-es' {
  interface Shape {
    /** Kept by `hullData`. */
    hullData?: HullData;
  }
}

/** A convex shape as packed numbers in its own frame, as the contact search reads it. */
export interface HullData {
  vertices: Float64Array;
  /** Four numbers per face: outward normal, and its distance from the origin. */
  planes: Float64Array;
  faces: readonly (readonly number[])[];
  /** Two vertices and the two faces that meet there. */
  edges: Int32Array;
  /** The normals of those two faces crossed, second × first: along the edge. */
  creases: Float64Array;
}

export function hullData(shape: Box | ConvexPolyhedron): HullData {
  shape.hullData ??= shape instanceof Box ? dataOfBox(shape.halfExtents) : measure(shape);
  return shape.hullData;
}

/** A tank in a doorway touches a hundred boxes at once; all of them share everything but their size. */
const CUBE = measure(
  new ConvexPolyhedron({ vertices: boxCorners(new Vec3(1, 1, 1)), faces: BOX_FACES.map((face) => [...face]) }),
);

function dataOfBox(half: Vec3): HullData {
  const scales = [half.x, half.y, half.z];
  const planes = CUBE.planes.slice();
  for (let at = 0; at < planes.length; at += 4) {
    const axis = planes[at] !== 0 ? 0 : planes[at + 1] !== 0 ? 1 : 2;
    planes[at + 3] = scales[axis]!;
  }
  return { ...CUBE, vertices: CUBE.vertices.map((side, at) => side * scales[at % 3]!), planes };
}

function measure({ vertices, faces, faceNormals }: ConvexPolyhedron): HullData {
  const planes = faces.flatMap(([corner], face) => {
    const normal = faceNormals[face]!;
    return [normal.x, normal.y, normal.z, normal.dot(vertices[corner as number]!)];
  });
  const open = new Map<string, [number, number, number]>();
  const edges: number[] = [];
  const creases: number[] = [];
  faces.forEach((face, index) => {
    face.forEach((from, corner) => {
      const to = face[(corner + 1) % face.length]!;
      const known = open.get(`${to},${from}`);
      if (!known) {
        open.set(`${from},${to}`, [from, to, index]);
        return;
      }
      const crease = faceNormals[index]!.cross(faceNormals[known[2]]!);
      // Between two faces of one plane there is nothing to catch on.
      if (crease.lengthSquared() < 1e-6) return;
      edges.push(known[0], known[1], known[2], index);
      creases.push(crease.x, crease.y, crease.z);
    });
  });
  return {
    vertices: new Float64Array(vertices.flatMap(({ x, y, z }) => [x, y, z])),
    planes: new Float64Array(planes),
    faces,
    edges: new Int32Array(edges),
    creases: new Float64Array(creases),
  };
}
