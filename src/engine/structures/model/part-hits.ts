import { type BufferGeometry, Matrix4, Vector3 } from 'three';
import { segmentWithinRadius } from '../../../math/segments';
import type { ConvexData } from '../../contracts/physics-host';
import type { HitPlane, StructurePart } from './structure-part';

/** A point counts as inside a little beyond the faces, so that a sampled round doesn't slip between two parts. */
const POINT_MARGIN = 0.03;
const FORM_MARGIN = 0.02;

const planesOfBox: readonly HitPlane[] = [
  [1, 0, 0],
  [-1, 0, 0],
  [0, 1, 0],
  [0, -1, 0],
  [0, 0, 1],
  [0, 0, -1],
].map((normal) => ({ normal: new Vector3().fromArray(normal), offset: 0.5 }));

const planesOfConvex = new WeakMap<ConvexData, readonly HitPlane[]>();

const from = new Vector3();
const step = new Vector3();
const local = new Vector3();

interface FormFace {
  normal: readonly [number, number, number];
  offset: number;
}

const planesOfForm = new WeakMap<BufferGeometry, readonly HitPlane[]>();

/** The faces of a shaped form of the model files; undefined for plain geometry. */
export function formPlanes(geometry: BufferGeometry): readonly HitPlane[] | undefined {
  const faces: readonly FormFace[] | undefined = geometry.userData.fleetPlanes;
  if (!faces) return undefined;
  let planes = planesOfForm.get(geometry);
  if (!planes) {
    planes = faces.map(({ normal, offset }) => ({ normal: new Vector3(...normal), offset }));
    planesOfForm.set(geometry, planes);
  }
  return planes;
}

/** The faces of a part in unit coordinates, turned outwards. */
export function hitPlanesOf(part: StructurePart): readonly HitPlane[] {
  part.hitPlanes ??= part.convex ? convexPlanes(part.convex) : planesOfBox;
  return part.hitPlanes;
}

function convexPlanes(convex: ConvexData): readonly HitPlane[] {
  const known = planesOfConvex.get(convex);
  if (known) return known;
  const vertices = convex.vertices.map((vertex) => new Vector3(...vertex));
  const centroid = vertices.reduce((sum, vertex) => sum.add(vertex), new Vector3()).divideScalar(vertices.length);
  const planes = convex.faces.map((face) => {
    const [a, b, c] = face.slice(0, 3).map((index) => vertices[index]!) as [Vector3, Vector3, Vector3];
    const normal = b.clone().sub(a).cross(c.clone().sub(a)).normalize();
    if (normal.dot(a) < normal.dot(centroid)) normal.negate();
    return { normal, offset: normal.dot(a) };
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
  return planes === planesOfBox || planes.every(({ normal, offset }) => normal.dot(local) <= offset + FORM_MARGIN);
}

/** Where the segment a–b (in the structure's frame) enters the part: 0..1, or undefined. */
export function partEntry(part: StructurePart, a: Vector3, b: Vector3): number | undefined {
  // Spares most parts of a house the exact test.
  const isNear = segmentWithinRadius(a, b, part.m.position, Math.sqrt(reachSquared(part)));
  return isNear ? entryThroughPlanes(part, a, b) : undefined;
}

function entryThroughPlanes(part: StructurePart, a: Vector3, b: Vector3): number | undefined {
  const matrix = toUnit(part);
  from.copy(a).applyMatrix4(matrix);
  step.copy(b).applyMatrix4(matrix).sub(from);
  let enter = 0;
  let leave = 1;
  for (const { normal, offset } of hitPlanesOf(part)) {
    const outside = normal.dot(from) - offset;
    const speed = normal.dot(step);
    if (Math.abs(speed) < 1e-10) {
      if (outside > 1e-8) return undefined;
    } else if (speed > 0) leave = Math.min(leave, -outside / speed);
    else enter = Math.max(enter, -outside / speed);
    if (enter > leave) return undefined;
  }
  return enter;
}
