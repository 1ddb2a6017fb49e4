import { Quaternion, Vector3 } from 'three';
import { ConvexHull } from 'three/addons/math/ConvexHull.js';
import { fibonacciDirection } from '../../../math/golden-spiral';
import { PointNumbers } from './triangle-soup';

export interface ConvexHullShape {
  readonly type: 'convex';
  /** From the position. */
  readonly vertices: readonly Vector3[];
  readonly faces: readonly (readonly number[])[];
  /** The mean of all points. */
  readonly position: Vector3;
  readonly quaternion: Quaternion;
}

/** Undefined for points that enclose no room. */
export function convexHullOfPoints(points: readonly Vector3[], { maxVertices = 64 } = {}): ConvexHullShape | undefined {
  let corners = withoutDoubles(points);
  if (corners.length < 4) return undefined;
  if (corners.length > maxVertices) corners = extremes(corners, maxVertices);
  const position = new Vector3();
  for (const corner of corners) position.addScaledVector(corner, 1 / corners.length);
  const hull = new ConvexHull();
  try {
    hull.setFromPoints(corners.map((corner) => corner.clone().sub(position)));
  } catch {
    return undefined;
  }
  const vertices: Vector3[] = [];
  const faces = hull.faces.map((face) => {
    const loop: number[] = [];
    let { edge } = face;
    do {
      const { point } = edge.head();
      let index = vertices.indexOf(point);
      if (index < 0) index = vertices.push(point) - 1;
      loop.push(index);
      edge = edge.next;
    } while (edge !== face.edge);
    return loop;
  });
  if (vertices.length < 4) return undefined;
  return { type: 'convex', vertices, faces, position, quaternion: new Quaternion() };
}

export function withoutDoubles(points: readonly Vector3[]): Vector3[] {
  const numbers = new PointNumbers(points.length);
  const kept: Vector3[] = [];
  for (const point of points) if (numbers.of(point.x, point.y, point.z) === kept.length) kept.push(point);
  return kept;
}

/** The farthest points in directions that are spread evenly over the sphere. */
function extremes(points: readonly Vector3[], count: number): Vector3[] {
  const chosen = new Set<Vector3>();
  const direction = new Vector3();
  for (let index = 0; index < count; index++) {
    fibonacciDirection(index, count, 0, direction);
    let best = points[0]!;
    for (const point of points) if (point.dot(direction) > best.dot(direction)) best = point;
    chosen.add(best);
  }
  return [...chosen];
}
