import { Matrix4, Vector3 } from 'three';
import { segmentWithinRadius } from '../../../math/segments';
import { entryThroughPlanes, type FacePlane, isWithinPlanes } from '../../../models/kit/convex-planes';
import { centroidOf } from '../../../models/kit/mesh-vertices';
import type { ConvexData } from '../../contracts/physics-host';
import type { StructurePart } from './structure-part';

/** A point counts as inside a little beyond the faces, so that a sampled round doesn't slip between two parts. */
const POINT_MARGIN = 0.03;
const FORM_MARGIN = 0.02;

const planesOfBox: readonly FacePlane[] = [
  { normal: [1, 0, 0], offset: 0.5 },
  { normal: [-1, 0, 0], offset: 0.5 },
  { normal: [0, 1, 0], offset: 0.5 },
  { normal: [0, -1, 0], offset: 0.5 },
  { normal: [0, 0, 1], offset: 0.5 },
  { normal: [0, 0, -1], offset: 0.5 },
];

const planesOfConvex = new WeakMap<ConvexData, readonly FacePlane[]>();

const from = new Vector3();
const step = new Vector3();
const local = new Vector3();

/** The faces of a part in unit coordinates, turned outwards. */
function hitPlanesOf(part: StructurePart): readonly FacePlane[] {
  part.hitPlanes ??= part.convex ? facesOf(part.convex) : planesOfBox;
  return part.hitPlanes;
}

function facesOf(convex: ConvexData): readonly FacePlane[] {
  const known = planesOfConvex.get(convex);
  if (known) return known;
  const vertices = convex.vertices.map((vertex) => new Vector3(...vertex));
  const centroid = centroidOf(vertices);
  const planes = convex.faces.map((face) => {
    const [a, b, c] = face.slice(0, 3).map((index) => vertices[index]!) as [Vector3, Vector3, Vector3];
    const normal = b.clone().sub(a).cross(c.clone().sub(a)).normalize();
    if (normal.dot(a) < normal.dot(centroid)) normal.negate();
    return { normal: normal.toArray(), offset: normal.dot(a) };
  });
  planesOfConvex.set(convex, planes);
  return planes;
}

function toUnit(part: StructurePart): Matrix4 {
  part.toUnit ??= new Matrix4().copy(part.m.matrix).invert();
  return part.toUnit;
}

/** Half the diagonal of the part, with what the point test adds; squared, m². */
function reachSquared({ m: { scale } }: StructurePart): number {
  return scale.lengthSq() * (0.5 + POINT_MARGIN) ** 2;
}

/** Whether the part contains a point of the structure's frame. */
export function partContains(part: StructurePart, point: Vector3): boolean {
  if (part.m.position.distanceToSquared(point) > reachSquared(part)) return false;
  local.copy(point).applyMatrix4(toUnit(part));
  const limit = 0.5 + POINT_MARGIN;
  if (Math.abs(local.x) >= limit || Math.abs(local.y) >= limit || Math.abs(local.z) >= limit) return false;
  if (part.convex) return part.inside ? part.inside(local) : Math.abs(local.x) < 0.25 - 0.5 * local.y;
  const planes = hitPlanesOf(part);
  return planes === planesOfBox || isWithinPlanes(planes, local, FORM_MARGIN);
}

/** Where the segment a–b (in the structure's frame) enters the part: 0..1, or undefined. */
export function partEntry(part: StructurePart, a: Vector3, b: Vector3): number | undefined {
  // Spares most parts of a house the exact test.
  const isNear = segmentWithinRadius(a, b, part.m.position, Math.sqrt(reachSquared(part)));
  if (!isNear) return undefined;
  const matrix = toUnit(part);
  from.copy(a).applyMatrix4(matrix);
  step.copy(b).applyMatrix4(matrix).sub(from);
  return entryThroughPlanes(hitPlanesOf(part), from, step);
}
