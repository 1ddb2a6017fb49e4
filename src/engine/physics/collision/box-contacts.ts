import type { Box, Quaternion, Vec3 } from 'cannon-es';
import { type Manifold, NEAR } from './manifold';

/** An edge must part the boxes this much better than a face to be preferred: faces give steadier contacts, m. */
const FACE_BONUS = 0.005;

/** Rotation matrices of both boxes, rows first: column k is the box's axis k. */
const turnA = new Float64Array(9);
const turnB = new Float64Array(9);
/** Axes of B in the frame of A, and their sizes. */
const between = new Float64Array(9);
const sizes = new Float64Array(9);
const halfA = new Float64Array(3);
const halfB = new Float64Array(3);
/** From the centre of A to that of B, in the world and in the frames of A and B. */
const offset = new Float64Array(3);
const offsetA = new Float64Array(3);
const offsetB = new Float64Array(3);
/** The clipped face: along and across the other box's face, and height over it. */
let polygon = new Float64Array(3 * 16);
let clipped = new Float64Array(3 * 16);

/**
 * Separating axis test with face clipping. Where two boxes overlap. Normals point from A to B, points lie on the
 * surface of B, relative to the centre of A, and `depth` further along the normal lies the surface of A.
 */
export function meetBoxes(
  a: Box,
  b: Box,
  positionA: Vec3,
  positionB: Vec3,
  quaternionA: Quaternion,
  quaternionB: Quaternion,
  manifold: Manifold,
): void {
  manifold.clear();
  load(a, quaternionA, halfA, turnA);
  load(b, quaternionB, halfB, turnB);
  offset[0] = positionB.x - positionA.x;
  offset[1] = positionB.y - positionA.y;
  offset[2] = positionB.z - positionA.z;
  for (let i = 0; i < 3; i++) {
    offsetA[i] = along(turnA, i, offset);
    offsetB[i] = along(turnB, i, offset);
    for (let k = 0; k < 3; k++) {
      let dot = 0;
      for (let row = 0; row < 9; row += 3) dot += turnA[row + i]! * turnB[row + k]!;
      between[3 * i + k] = dot;
      sizes[3 * i + k] = Math.abs(dot) + 1e-9;
    }
  }

  // The axis along which they overlap least parts them best; 0–2 are faces of A, 3–5 of B, 6–14 pairs of edges.
  let best = -1;
  let least = Number.POSITIVE_INFINITY;
  for (let axis = 0; axis < 3; axis++) {
    const overlap = halfA[axis]! + reach(halfB, sizes, 3 * axis, 1) - Math.abs(offsetA[axis]!);
    if (overlap < -NEAR) return;
    if (overlap < least) {
      least = overlap;
      best = axis;
    }
  }
  for (let axis = 0; axis < 3; axis++) {
    const overlap = halfB[axis]! + reach(halfA, sizes, axis, 3) - Math.abs(offsetB[axis]!);
    if (overlap < -NEAR) return;
    if (overlap < least - 1e-4) {
      least = overlap;
      best = 3 + axis;
    }
  }
  let bestEdge = -1;
  let leastEdge = least - FACE_BONUS;
  for (let i = 0; i < 3; i++) {
    const i1 = (i + 1) % 3;
    const i2 = (i + 2) % 3;
    for (let k = 0; k < 3; k++) {
      const along1 = between[3 * i1 + k]!;
      const along2 = between[3 * i2 + k]!;
      const length = Math.sqrt(along1 * along1 + along2 * along2);
      if (length < 1e-3) continue;
      const k1 = (k + 1) % 3;
      const k2 = (k + 2) % 3;
      const distance = Math.abs(offsetA[i2]! * along1 - offsetA[i1]! * along2);
      const room =
        halfA[i1]! * sizes[3 * i2 + k]! +
        halfA[i2]! * sizes[3 * i1 + k]! +
        halfB[k1]! * sizes[3 * i + k2]! +
        halfB[k2]! * sizes[3 * i + k1]!;
      const overlap = (room - distance) / length;
      if (overlap < -NEAR) return;
      if (overlap < leastEdge) {
        leastEdge = overlap;
        bestEdge = 3 * i + k;
      }
    }
  }

  if (bestEdge >= 0) meetEdges(Math.floor(bestEdge / 3), bestEdge % 3, leastEdge, manifold);
  else if (best < 3) clipFace(best, true, manifold);
  else clipFace(best - 3, false, manifold);
}

function load({ halfExtents }: Box, { x, y, z, w }: Quaternion, half: Float64Array, turn: Float64Array): void {
  half[0] = halfExtents.x;
  half[1] = halfExtents.y;
  half[2] = halfExtents.z;
  turn[0] = 1 - 2 * (y * y + z * z);
  turn[1] = 2 * (x * y - w * z);
  turn[2] = 2 * (x * z + w * y);
  turn[3] = 2 * (x * y + w * z);
  turn[4] = 1 - 2 * (x * x + z * z);
  turn[5] = 2 * (y * z - w * x);
  turn[6] = 2 * (x * z - w * y);
  turn[7] = 2 * (y * z + w * x);
  turn[8] = 1 - 2 * (x * x + y * y);
}

/** Component of a world vector along axis k. */
function along(turn: Float64Array, k: number, vector: Float64Array): number {
  return turn[k]! * vector[0]! + turn[3 + k]! * vector[1]! + turn[6 + k]! * vector[2]!;
}

/** How far a box reaches along an axis whose components' sizes start at `at`. */
function reach(half: Float64Array, numbers: Float64Array, at: number, step: number): number {
  return half[0]! * numbers[at]! + half[1]! * numbers[at + step]! + half[2]! * numbers[at + 2 * step]!;
}

/** One contact where edge i of A crosses edge k of B. */
function meetEdges(i: number, k: number, depth: number, manifold: Manifold): void {
  const ax = turnA[i]!;
  const ay = turnA[3 + i]!;
  const az = turnA[6 + i]!;
  const bx = turnB[k]!;
  const by = turnB[3 + k]!;
  const bz = turnB[6 + k]!;
  let nx = ay * bz - az * by;
  let ny = az * bx - ax * bz;
  let nz = ax * by - ay * bx;
  const dx = offset[0]!;
  const dy = offset[1]!;
  const dz = offset[2]!;
  const scale = Math.sign(nx * dx + ny * dy + nz * dz || 1) / Math.sqrt(nx * nx + ny * ny + nz * nz);
  nx *= scale;
  ny *= scale;
  nz *= scale;
  // The middle of each edge, relative to the centre of A.
  let px = 0;
  let py = 0;
  let pz = 0;
  let qx = dx;
  let qy = dy;
  let qz = dz;
  for (let axis = 0; axis < 3; axis++) {
    const a0 = turnA[axis]!;
    const a1 = turnA[3 + axis]!;
    const a2 = turnA[6 + axis]!;
    const b0 = turnB[axis]!;
    const b1 = turnB[3 + axis]!;
    const b2 = turnB[6 + axis]!;
    const outA = axis === i ? 0 : Math.sign(a0 * nx + a1 * ny + a2 * nz) * halfA[axis]!;
    const outB = axis === k ? 0 : -Math.sign(b0 * nx + b1 * ny + b2 * nz) * halfB[axis]!;
    px += a0 * outA;
    py += a1 * outA;
    pz += a2 * outA;
    qx += b0 * outB;
    qy += b1 * outB;
    qz += b2 * outB;
  }
  // Along B's edge to where it is nearest to A's.
  const cos = ax * bx + ay * by + az * bz;
  const fromA = ax * (px - qx) + ay * (py - qy) + az * (pz - qz);
  const fromB = bx * (px - qx) + by * (py - qy) + bz * (pz - qz);
  const share = (fromB - cos * fromA) / (1 - cos * cos);
  manifold.add(qx + bx * share, qy + by * share, qz + bz * share, nx, ny, nz, depth);
}

/** The face of one box that looks at the other, cut to the face that it presses on. */
function clipFace(axis: number, isOfA: boolean, manifold: Manifold): void {
  const turn = isOfA ? turnA : turnB;
  const half = isOfA ? halfA : halfB;
  const otherTurn = isOfA ? turnB : turnA;
  const otherHalf = isOfA ? halfB : halfA;
  const towards = isOfA ? 1 : -1;
  const ahead = Math.sign((isOfA ? offsetA[axis] : -offsetB[axis]!) as number) || 1;
  const u = (axis + 1) % 3;
  const v = (axis + 2) % 3;
  const nx = turn[axis]! * ahead;
  const ny = turn[3 + axis]! * ahead;
  const nz = turn[6 + axis]! * ahead;

  // The other box's face that looks back the most.
  let facing = 0;
  let most = 0;
  for (let k = 0; k < 3; k++) {
    const cos = otherTurn[k]! * nx + otherTurn[3 + k]! * ny + otherTurn[6 + k]! * nz;
    if (Math.abs(cos) > Math.abs(most)) {
      most = cos;
      facing = k;
    }
  }
  const out = -Math.sign(most) * otherHalf[facing]!;
  const k1 = (facing + 1) % 3;
  const k2 = (facing + 2) % 3;
  const h1 = otherHalf[k1]!;
  const h2 = otherHalf[k2]!;
  let count = 4;
  for (let corner = 0; corner < 4; corner++) {
    const s1 = corner === 0 || corner === 3 ? -h1 : h1;
    const s2 = corner < 2 ? -h2 : h2;
    let x = offset[0]! * towards;
    let y = offset[1]! * towards;
    let z = offset[2]! * towards;
    x += otherTurn[facing]! * out + otherTurn[k1]! * s1 + otherTurn[k2]! * s2;
    y += otherTurn[3 + facing]! * out + otherTurn[3 + k1]! * s1 + otherTurn[3 + k2]! * s2;
    z += otherTurn[6 + facing]! * out + otherTurn[6 + k1]! * s1 + otherTurn[6 + k2]! * s2;
    polygon[3 * corner] = turn[u]! * x + turn[3 + u]! * y + turn[6 + u]! * z;
    polygon[3 * corner + 1] = turn[v]! * x + turn[3 + v]! * y + turn[6 + v]! * z;
    polygon[3 * corner + 2] = nx * x + ny * y + nz * z;
  }
  const hu = half[u]!;
  const hv = half[v]!;
  count = clip(count, 0, 1, hu);
  count = clip(count, 0, -1, hu);
  count = clip(count, 1, 1, hv);
  count = clip(count, 1, -1, hv);

  const top = half[axis]!;
  for (let at = 0; at < 3 * count; at += 3) {
    const depth = top - polygon[at + 2]!;
    if (depth <= -NEAR) continue;
    const pu = polygon[at]!;
    const pv = polygon[at + 1]!;
    // Of the two surfaces the point on B is kept, and everything counts from the centre of A.
    const height = isOfA ? top - depth : top;
    const x = turn[u]! * pu + turn[v]! * pv + nx * height;
    const y = turn[3 + u]! * pu + turn[3 + v]! * pv + ny * height;
    const z = turn[6 + u]! * pu + turn[6 + v]! * pv + nz * height;
    const point = manifold.next();
    manifold.x[point] = isOfA ? x : x + offset[0]!;
    manifold.y[point] = isOfA ? y : y + offset[1]!;
    manifold.z[point] = isOfA ? z : z + offset[2]!;
    manifold.nx[point] = towards * nx;
    manifold.ny[point] = towards * ny;
    manifold.nz[point] = towards * nz;
    manifold.depth[point] = depth;
  }
}

/** Cuts the polygon at one side of the face; returns the number of corners left. */
function clip(count: number, axis: 0 | 1, sign: 1 | -1, limit: number): number {
  let kept = 0;
  for (let corner = 0; corner < count; corner++) {
    const at = 3 * corner;
    const next = 3 * ((corner + 1) % count);
    const inside = limit - sign * polygon[at + axis]!;
    const nextInside = limit - sign * polygon[next + axis]!;
    if (inside >= 0) {
      clipped[3 * kept] = polygon[at]!;
      clipped[3 * kept + 1] = polygon[at + 1]!;
      clipped[3 * kept + 2] = polygon[at + 2]!;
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
