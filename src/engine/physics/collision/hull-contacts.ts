import { Quaternion, Vec3 } from 'cannon-es';
import type { HullData } from './hull-data';
import { type Manifold, NEAR } from './manifold';

/** An edge must part the shapes this much better than a face to be preferred: faces give steadier contacts, m. */
const FACE_BONUS = 0.005;
/** More corners than the widest face of the game, cut by another such face, can have. */
const CORNERS = 64;

/** Shape B in the frame of A. */
const moved = {
  vertices: new Float64Array(3 * 64),
  planes: new Float64Array(4 * 64),
  creases: new Float64Array(3 * 96),
};
const toA = new Quaternion();
const offset = new Vec3();
const corner = new Vec3();
const axis = new Vec3();
let polygon = new Float64Array(3 * CORNERS);
let clipped = new Float64Array(3 * CORNERS);

/** The way in which two shapes overlap least. */
const parting = { gap: 0, face: -1, isOfA: true, edgeA: -1, edgeB: -1, x: 0, y: 0, z: 0 };

/**
 * Separating axis test over faces and edge pairs, with polygon clipping. Where two convex shapes overlap. Normals point
 * from A to B, points lie on the surface of B, relative to the centre of A in world axes, and `depth` further along the
 * normal lies the surface of A.
 */
export function meetHulls(
  a: HullData,
  b: HullData,
  positionA: Vec3,
  positionB: Vec3,
  quaternionA: Quaternion,
  quaternionB: Quaternion,
  manifold: Manifold,
): void {
  manifold.clear();
  quaternionA.conjugate(toA);
  positionB.vsub(positionA, offset);
  toA.vmult(offset, offset);
  toA.mult(quaternionB, toA);
  moveIntoA(b);
  parting.gap = Number.NEGATIVE_INFINITY;
  parting.edgeA = -1;
  if (!partByFaces(a.planes, moved.vertices, b.vertices.length, a.faces.length, true)) return;
  if (!partByFaces(moved.planes, a.vertices, a.vertices.length, b.faces.length, false)) return;
  if (!partByEdges(a, b)) return;
  if (parting.edgeA >= 0) meetEdges(a, b, manifold);
  else clipFace(a, b, manifold);
  turnToWorld(quaternionA, manifold);
}

function moveIntoA({ vertices, planes, creases }: HullData): void {
  if (vertices.length > moved.vertices.length) moved.vertices = new Float64Array(2 * vertices.length);
  if (planes.length > moved.planes.length) moved.planes = new Float64Array(2 * planes.length);
  if (creases.length > moved.creases.length) moved.creases = new Float64Array(2 * creases.length);
  for (let at = 0; at < vertices.length; at += 3) {
    corner.set(vertices[at]!, vertices[at + 1]!, vertices[at + 2]!);
    toA.vmult(corner, corner);
    moved.vertices[at] = corner.x + offset.x;
    moved.vertices[at + 1] = corner.y + offset.y;
    moved.vertices[at + 2] = corner.z + offset.z;
  }
  for (let at = 0; at < planes.length; at += 4) {
    corner.set(planes[at]!, planes[at + 1]!, planes[at + 2]!);
    toA.vmult(corner, corner);
    moved.planes[at] = corner.x;
    moved.planes[at + 1] = corner.y;
    moved.planes[at + 2] = corner.z;
    moved.planes[at + 3] = planes[at + 3]! + corner.dot(offset);
  }
  for (let at = 0; at < creases.length; at += 3) {
    corner.set(creases[at]!, creases[at + 1]!, creases[at + 2]!);
    toA.vmult(corner, corner);
    moved.creases[at] = corner.x;
    moved.creases[at + 1] = corner.y;
    moved.creases[at + 2] = corner.z;
  }
}

/** False when one of the faces has all of the other shape before it. */
function partByFaces(
  planes: Float64Array,
  vertices: Float64Array,
  end: number,
  faces: number,
  isOfA: boolean,
): boolean {
  for (let face = 0; face < faces; face++) {
    const nx = planes[4 * face]!;
    const ny = planes[4 * face + 1]!;
    const nz = planes[4 * face + 2]!;
    let nearest = Number.POSITIVE_INFINITY;
    for (let at = 0; at < end; at += 3) {
      const height = nx * vertices[at]! + ny * vertices[at + 1]! + nz * vertices[at + 2]!;
      if (height < nearest) nearest = height;
    }
    const gap = nearest - planes[4 * face + 3]!;
    if (gap > NEAR) return false;
    // A face of A is kept when both part them equally well, so that the choice doesn't flicker.
    if (gap > parting.gap + (isOfA ? 0 : 1e-4)) {
      parting.gap = gap;
      parting.face = face;
      parting.isOfA = isOfA;
    }
  }
  return true;
}

/**
 * Two edges can only part the shapes when their creases cross on the sphere of normals; that rules nearly all pairs out
 * for the price of four products.
 */
function partByEdges(a: HullData, b: HullData): boolean {
  const least = parting.gap + FACE_BONUS;
  let best = least;
  for (let i = 0; i < a.creases.length; i += 3) {
    const edgeA = (4 * i) / 3;
    const ax = a.creases[i]!;
    const ay = a.creases[i + 1]!;
    const az = a.creases[i + 2]!;
    const firstA = 4 * a.edges[edgeA + 2]!;
    const secondA = 4 * a.edges[edgeA + 3]!;
    for (let k = 0; k < b.creases.length; k += 3) {
      const edgeB = (4 * k) / 3;
      const firstB = 4 * b.edges[edgeB + 2]!;
      const secondB = 4 * b.edges[edgeB + 3]!;
      const cba = -dot(moved.planes, firstB, ax, ay, az);
      const dba = -dot(moved.planes, secondB, ax, ay, az);
      if (cba * dba >= 0) continue;
      const bx = moved.creases[k]!;
      const by = moved.creases[k + 1]!;
      const bz = moved.creases[k + 2]!;
      const adc = dot(a.planes, firstA, bx, by, bz);
      const bdc = dot(a.planes, secondA, bx, by, bz);
      if (adc * bdc >= 0 || cba * bdc <= 0) continue;
      const gap = gapBetween(a, b, edgeA, edgeB);
      if (gap > NEAR) return false;
      if (gap <= best) continue;
      best = gap;
      parting.edgeA = edgeA;
      parting.edgeB = edgeB;
      parting.x = axis.x;
      parting.y = axis.y;
      parting.z = axis.z;
    }
  }
  if (parting.edgeA >= 0) parting.gap = best;
  return true;
}

function dot(planes: Float64Array, at: number, x: number, y: number, z: number): number {
  return planes[at]! * x + planes[at + 1]! * y + planes[at + 2]! * z;
}

/** Leaves in `axis` the unit vector from A to B across both edges. */
function gapBetween(a: HullData, b: HullData, edgeA: number, edgeB: number): number {
  const p = 3 * a.edges[edgeA]!;
  const pEnd = 3 * a.edges[edgeA + 1]!;
  const q = 3 * b.edges[edgeB]!;
  const qEnd = 3 * b.edges[edgeB + 1]!;
  const px = a.vertices[p]!;
  const py = a.vertices[p + 1]!;
  const pz = a.vertices[p + 2]!;
  const qx = moved.vertices[q]!;
  const qy = moved.vertices[q + 1]!;
  const qz = moved.vertices[q + 2]!;
  const ux = a.vertices[pEnd]! - px;
  const uy = a.vertices[pEnd + 1]! - py;
  const uz = a.vertices[pEnd + 2]! - pz;
  const vx = moved.vertices[qEnd]! - qx;
  const vy = moved.vertices[qEnd + 1]! - qy;
  const vz = moved.vertices[qEnd + 2]! - qz;
  axis.set(uy * vz - uz * vy, uz * vx - ux * vz, ux * vy - uy * vx);
  const length = axis.length();
  if (length < 1e-9) return Number.NEGATIVE_INFINITY;
  // Outwards from A, whose origin lies inside it.
  const outward = axis.x * px + axis.y * py + axis.z * pz < 0 ? -1 : 1;
  axis.scale(outward / length, axis);
  return axis.x * (qx - px) + axis.y * (qy - py) + axis.z * (qz - pz);
}

/** One contact where the two edges cross. */
function meetEdges(a: HullData, b: HullData, manifold: Manifold): void {
  const { edgeA, edgeB, x, y, z, gap } = parting;
  const p = 3 * a.edges[edgeA]!;
  const pEnd = 3 * a.edges[edgeA + 1]!;
  const q = 3 * b.edges[edgeB]!;
  const qEnd = 3 * b.edges[edgeB + 1]!;
  let uu = 0;
  let uv = 0;
  let vv = 0;
  let uw = 0;
  let vw = 0;
  for (let part = 0; part < 3; part++) {
    const u = a.vertices[pEnd + part]! - a.vertices[p + part]!;
    const v = moved.vertices[qEnd + part]! - moved.vertices[q + part]!;
    const w = a.vertices[p + part]! - moved.vertices[q + part]!;
    uu += u * u;
    uv += u * v;
    vv += v * v;
    uw += u * w;
    vw += v * w;
  }
  const share = (uu * vw - uv * uw) / (uu * vv - uv * uv);
  const at = (part: number): number => {
    const from = moved.vertices[q + part]!;
    return from + share * (moved.vertices[qEnd + part]! - from);
  };
  manifold.add(at(0), at(1), at(2), x, y, z, -gap);
}

/** The face of one shape that looks at the other, cut to the face that it presses on. */
function clipFace(a: HullData, b: HullData, manifold: Manifold): void {
  const { face, isOfA } = parting;
  const planes = isOfA ? a.planes : moved.planes;
  const vertices = isOfA ? a.vertices : moved.vertices;
  const otherPlanes = isOfA ? moved.planes : a.planes;
  const otherVertices = isOfA ? moved.vertices : a.vertices;
  const corners = (isOfA ? a : b).faces[face] as readonly number[];
  const otherFaces = (isOfA ? b : a).faces;
  const nx = planes[4 * face]!;
  const ny = planes[4 * face + 1]!;
  const nz = planes[4 * face + 2]!;
  const top = planes[4 * face + 3]!;

  let facing = 0;
  let least = 2;
  for (let other = 0; other < otherFaces.length; other++) {
    const cos = dot(otherPlanes, 4 * other, nx, ny, nz);
    if (cos >= least) continue;
    least = cos;
    facing = other;
  }
  let count = 0;
  for (const vertex of otherFaces[facing] as readonly number[]) {
    for (let part = 0; part < 3; part++) polygon[3 * count + part] = otherVertices[3 * vertex + part]!;
    count++;
  }
  for (let index = 0; index < corners.length && count > 0; index++) {
    const from = 3 * corners[index]!;
    const to = 3 * corners[(index + 1) % corners.length]!;
    const ex = vertices[to]! - vertices[from]!;
    const ey = vertices[to + 1]! - vertices[from + 1]!;
    const ez = vertices[to + 2]! - vertices[from + 2]!;
    // Out of the face, across this side of it.
    const sx = ey * nz - ez * ny;
    const sy = ez * nx - ex * nz;
    const sz = ex * ny - ey * nx;
    count = clip(count, sx, sy, sz, dot(vertices, from, sx, sy, sz));
  }
  for (let at = 0; at < 3 * count; at += 3) {
    const x = polygon[at]!;
    const y = polygon[at + 1]!;
    const z = polygon[at + 2]!;
    const depth = top - (nx * x + ny * y + nz * z);
    if (depth <= -NEAR) continue;
    if (isOfA) manifold.add(x, y, z, nx, ny, nz, depth);
    // Of the two surfaces the point on B is kept.
    else manifold.add(x + nx * depth, y + ny * depth, z + nz * depth, -nx, -ny, -nz, depth);
  }
}

/** Keeps what lies behind a plane; returns the number of corners left. */
function clip(count: number, nx: number, ny: number, nz: number, limit: number): number {
  let kept = 0;
  for (let corner = 0; corner < count && kept < CORNERS - 1; corner++) {
    const at = 3 * corner;
    const next = 3 * ((corner + 1) % count);
    const inside = limit - dot(polygon, at, nx, ny, nz);
    const nextInside = limit - dot(polygon, next, nx, ny, nz);
    if (inside >= 0) {
      for (let part = 0; part < 3; part++) clipped[3 * kept + part] = polygon[at + part]!;
      kept++;
    }
    if (inside * nextInside < 0) {
      const share = inside / (inside - nextInside);
      for (let part = 0; part < 3; part++) {
        const from = polygon[at + part]!;
        clipped[3 * kept + part] = from + share * (polygon[next + part]! - from);
      }
      kept++;
    }
  }
  const spare = polygon;
  polygon = clipped;
  clipped = spare;
  return kept;
}

function turnToWorld(quaternionA: Quaternion, { count, x, y, z, nx, ny, nz }: Manifold): void {
  for (let at = 0; at < count; at++) {
    corner.set(x[at]!, y[at]!, z[at]!);
    quaternionA.vmult(corner, corner);
    x[at] = corner.x;
    y[at] = corner.y;
    z[at] = corner.z;
    corner.set(nx[at]!, ny[at]!, nz[at]!);
    quaternionA.vmult(corner, corner);
    nx[at] = corner.x;
    ny[at] = corner.y;
    nz[at] = corner.z;
  }
}
