/*
 * Turns a cloud of points into the flat faces of its convex hull, with chamfered edges and corners
 * on request. Hull triangles are first merged by plane into loops of shared corner indices; each
 * loop is then shrunk within its plane, and the gaps this opens are closed with a strip per edge
 * and a polygon per corner. The winding ties the steps together: counter-clockwise from outside
 * tells which way is inwards and makes two neighbours walk their common edge in opposite
 * directions.
 */
import { Vector3 } from 'three';
import { ConvexHull } from 'three/addons/math/ConvexHull.js';

/** A flat convex face, its corners counter-clockwise when seen from outside. */
export type Polygon = Vector3[];

/**
 * `loops` and `normals` run in parallel, one entry per face. Faces that meet use the same corner
 * index, which is how the chamfer finds neighbours.
 */
interface Faces {
  corners: Vector3[];
  /** Corner indices per face. */
  loops: number[][];
  normals: Vector3[];
}

/** The flat faces of the smallest convex solid round the points; triangles of one plane become one face. */
function facesOf(points: readonly Vector3[]): Faces {
  const hull = new ConvexHull().setFromPoints([...points]);
  const corners: Vector3[] = [];
  const planes: { normal: Vector3; constant: number; members: Set<number> }[] = [];
  const indexOf = (point: Vector3): number => {
    const found = corners.findIndex((corner) => corner.distanceToSquared(point) < 1e-10);
    return found >= 0 ? found : corners.push(point.clone()) - 1;
  };
  for (const face of hull.faces) {
    // A cube's 12 triangles end up in 6 planes this way; the tolerances absorb rounding between
    // triangles of one face.
    let plane = planes.find(
      (one) => one.normal.dot(face.normal) > 0.99999 && Math.abs(one.constant - face.constant) < 1e-4,
    );
    if (!plane) {
      plane = { normal: face.normal.clone(), constant: face.constant, members: new Set() };
      planes.push(plane);
    }
    let edge = face.edge;
    do {
      plane.members.add(indexOf(edge.head().point));
      edge = edge.next;
    } while (edge !== face.edge);
  }
  return {
    corners,
    loops: planes.map(({ normal, members }) => roundTheFace([...members], corners, normal)),
    normals: planes.map(({ normal }) => normal),
  };
}

/**
 * Sorts the corners by their angle about the centre. As `along` is the normal crossed with
 * `across`, growing angles run counter-clockwise seen from outside. It sorts `members` in place,
 * so callers hand over a fresh array.
 */
function roundTheFace(members: number[], corners: Vector3[], normal: Vector3): number[] {
  const centre = middle(members.map((member) => corners[member]!));
  const across = corners[members[0]!]!.clone().sub(centre).normalize();
  const along = normal.clone().cross(across);
  const angle = (member: number): number => {
    const arm = corners[member]!.clone().sub(centre);
    return Math.atan2(arm.dot(along), arm.dot(across));
  };
  return members.sort((a, b) => angle(a) - angle(b));
}

/**
 * The mean of the points, not the centre of the area; an empty list gives NaN.
 */
export function middle(points: readonly Vector3[]): Vector3 {
  const sum = new Vector3();
  for (const point of points) sum.add(point);
  return sum.divideScalar(points.length);
}

/** Moves every edge of a flat face inwards, at most as far as the face is wide. */
function inset(loop: Vector3[], normal: Vector3, depth: number): Vector3[] {
  const centre = middle(loop);
  const inwards = loop.map((corner, index) => {
    const next = loop[(index + 1) % loop.length]!;
    return normal.clone().cross(next.clone().sub(corner)).normalize();
  });
  const room = Math.min(...loop.map((corner, index) => centre.clone().sub(corner).dot(inwards[index]!)));
  // Stopping at 0.7 of the way to the nearest edge keeps small faces from turning inside out: a
  // square of side 1 has room 0.5, so a depth of 0.4 becomes 0.35 and leaves a square of side 0.3.
  const step = Math.min(depth, room * 0.7);
  return loop.map((corner, index) => {
    const before = inwards[(index + loop.length - 1) % loop.length]!;
    const after = inwards[index]!;
    // Dividing by 1 + cos of the angle between the two directions puts the new corner exactly
    // `step` from both edges. At a right angle the divisor is 1.
    return corner.clone().addScaledVector(before.clone().add(after), step / (1 + before.dot(after)));
  });
}

/** The faces of a convex solid whose edges and corners are cut off by a chamfer that catches the light. */
export function convexPolygons(points: readonly Vector3[], bevel: number): Polygon[] {
  const { corners, loops, normals } = facesOf(points);
  const outlines = loops.map((loop) => loop.map((corner) => corners[corner]!));
  if (bevel <= 0) return outlines;

  const faces = outlines.map((outline, index) => inset(outline, normals[index]!, bevel));
  const polygons = [...faces];
  const atCorner = new Map<number, { point: Vector3; normal: Vector3 }[]>();
  const atEdge = new Map<string, [Vector3, Vector3]>();
  loops.forEach((loop, face) => {
    loop.forEach((corner, index) => {
      const next = (index + 1) % loop.length;
      const here = faces[face]?.[index] as Vector3;
      const there = faces[face]?.[next] as Vector3;
      const cuts = atCorner.get(corner) ?? [];
      cuts.push({ point: here, normal: normals[face]! });
      atCorner.set(corner, cuts);
      // A face walking 7 to 3 looks for "3 7", the key its neighbour left when walking 3 to 7. The
      // first of the two stores its edge, the second builds the strip, wound to face outwards.
      const other = atEdge.get(`${loop[next]} ${corner}`);
      if (other) polygons.push([there, here, other[1], other[0]]);
      else atEdge.set(`${corner} ${loop[next]}`, [here, there]);
    });
  });
  for (const cuts of atCorner.values()) {
    // A corner has no plane of its own, so the mean of its faces' normals serves for ordering the
    // cut points. A cube gets 8 such triangles besides its 6 faces and 12 strips.
    const outwards = middle(cuts.map((cut) => cut.normal)).normalize();
    const points = cuts.map((cut) => cut.point);
    const order = roundTheFace(
      points.map((_, index) => index),
      points,
      outwards,
    );
    polygons.push(order.map((index) => points[index]!));
  }
  return polygons;
}
