import { type BufferGeometry, Euler, Quaternion, Vector3 } from 'three';
import { getOrMake } from '../../../math/maps';
import type { Point3, Triple } from '../../../math/vectors';
import type { ConvexData } from '../../contracts/physics-host';
import type { DestructibleStructure } from '../model/destructible-structure';
import { convexToGeometry } from '../model/structure-geometry';
import type { PartOptions } from '../model/structure-part';

/** A convex shape in unit space, with the size and the place that it had in metres. */
export interface ConvexPiece {
  geometry: BufferGeometry;
  convex: ConvexData;
  size: Triple;
  center: Triple;
  inside(point: Point3): boolean;
}

type UnitShape = Pick<ConvexPiece, 'geometry' | 'convex' | 'inside'>;

const TOLERANCE = 0.006;
const AXES = [0, 1, 2] as const;

/** Pieces that differ only in size share one shape, and are drawn together. */
const unitShapes = new Map<string, UnitShape>();

/** The faces may be given in any winding; they end up facing outwards. */
export function convexPiece(points: readonly Readonly<Triple>[], faces: readonly (readonly number[])[]): ConvexPiece {
  const low = AXES.map((axis) => Math.min(...points.map((point) => point[axis]))) as Triple;
  const high = AXES.map((axis) => Math.max(...points.map((point) => point[axis]))) as Triple;
  const size = AXES.map((axis) => high[axis] - low[axis]) as Triple;
  const center = AXES.map((axis) => (high[axis] + low[axis]) / 2) as Triple;
  const vertices = points.map((point) => AXES.map((axis) => (point[axis] - center[axis]) / size[axis]) as Triple);
  const key = `${vertices.map((vertex) => vertex.map((value) => value.toFixed(6)))}|${faces.join(';')}`;
  return { ...getOrMake(unitShapes, key, () => unitShape(vertices, faces)), size, center };
}

function unitShape(vertices: Triple[], faces: readonly (readonly number[])[]): UnitShape {
  const corners = vertices.map((vertex) => new Vector3(...vertex));
  const centroid = corners.reduce((sum, corner) => sum.add(corner), new Vector3()).divideScalar(corners.length);
  const planes: { normal: Vector3; offset: number }[] = [];
  const outward = faces.map((face) => {
    const [a, b, d] = face.slice(0, 3).map((index) => corners[index]) as [Vector3, Vector3, Vector3];
    const normal = b.clone().sub(a).cross(d.clone().sub(a)).normalize();
    const isInward = normal.dot(a) < normal.dot(centroid);
    if (isInward) normal.negate();
    planes.push({ normal, offset: normal.dot(a) });
    return isInward ? [...face].reverse() : face;
  });
  const convex = { vertices, faces: outward };
  return {
    geometry: convexToGeometry(convex),
    convex,
    inside: (point) => planes.every(({ normal, offset }) => normal.dot(point as Vector3) <= offset + TOLERANCE),
  };
}

/** The outline, seen from above and convex there, given a thickness along y. */
export function extrudePrism(outline: readonly Readonly<Triple>[], thickness: number): ConvexPiece {
  const count = outline.length;
  const ring = outline.map((_, index) => index);
  const shifted = (shift: number) => outline.map(([x, y, z]): Triple => [x, y + shift, z]);
  return convexPiece(
    [...shifted(-thickness / 2), ...shifted(thickness / 2)],
    [
      ring,
      ring.map((index) => index + count),
      ...ring.map((index) => {
        const next = (index + 1) % count;
        return [index, next, next + count, index + count];
      }),
    ],
  );
}

interface ConvexPartOptions extends PartOptions {
  position?: Vector3;
  quaternion?: Quaternion;
}

const offset = new Vector3();
const angles = new Euler();
const origin = new Vector3();
const upright = new Quaternion();

/** Adds the piece where it was designed, turned and moved as a whole. */
export function addConvexPart(
  structure: DestructibleStructure,
  colour: number,
  { geometry, convex, size, center, inside }: ConvexPiece,
  { position = origin, quaternion = upright, ...options }: ConvexPartOptions = {},
): number {
  offset.fromArray(center).applyQuaternion(quaternion).add(position);
  angles.setFromQuaternion(quaternion, 'XYZ');
  return structure.part(colour, size, offset.toArray(), {
    ...options,
    geometry,
    convex,
    inside,
    rotation: [angles.x, angles.y, angles.z],
  });
}
