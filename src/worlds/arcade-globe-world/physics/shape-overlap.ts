import { type Body, Box, ConvexPolyhedron, Quaternion, type Shape, Sphere, Trimesh, Vec3 } from 'cannon-es';
import { Vector3 } from 'three';
import { clamp } from '../../../math/scalars';
import { copyPoint, type Point3, type Rotation, type Triple } from '../../../math/vectors';

interface OrientedBox {
  readonly center: Triple;
  /** Along its own axes, m. */
  readonly half: Triple;
  /** Its x, y and z axes in the world. */
  readonly axes: readonly [Triple, Triple, Triple];
}

/** The smallest box round a shape that lies along the shape's own axes. */
interface LocalBox {
  readonly center: Triple;
  readonly half: Point3;
}

interface ShapePose {
  readonly center: Vec3;
  readonly quaternion: Quaternion;
}

/** What lies apart by no more than this touches, m. */
const TOUCHING = 1e-7;
/** Keeps parallel edges, whose cross product vanishes, from separating anything. */
const PARALLEL = 1e-12;
const ORIGIN: Triple = [0, 0, 0];

const axis = new Vector3();
/** The second box's axes in the first one's frame, row by row, and their sizes. */
const cosines = new Float64Array(9);
const sizes = new Float64Array(9);
const apart: Triple = [0, 0, 0];
const localBoxes = new WeakMap<Shape, LocalBox>();
const shapePose = emptyPose();
const shapeBox = emptyBox();

export function emptyBox(): OrientedBox {
  return {
    center: [0, 0, 0],
    half: [0, 0, 0],
    axes: [
      [1, 0, 0],
      [0, 1, 0],
      [0, 0, 1],
    ],
  };
}

export function orientedBox(center: Point3, half: Point3, { x, y, z, w }: Rotation, out = emptyBox()): OrientedBox {
  setTriple(out.center, center.x, center.y, center.z);
  setTriple(out.half, half.x, half.y, half.z);
  setTriple(out.axes[0], 1 - 2 * (y * y + z * z), 2 * (x * y + z * w), 2 * (x * z - y * w));
  setTriple(out.axes[1], 2 * (x * y - z * w), 1 - 2 * (x * x + z * z), 2 * (y * z + x * w));
  setTriple(out.axes[2], 2 * (x * z + y * w), 2 * (y * z - x * w), 1 - 2 * (x * x + y * y));
  return out;
}

/** The separating-axis test over all fifteen axes. */
export function boxesOverlap(first: OrientedBox, second: OrientedBox): boolean {
  const a = first.half;
  const b = second.half;
  for (let i = 0; i < 3; i++) {
    const own = first.axes[i]!;
    apart[i] = dot(second.center, own) - dot(first.center, own);
    let reach = a[i]!;
    for (let j = 0; j < 3; j++) {
      cosines[3 * i + j] = dot(own, second.axes[j]!);
      sizes[3 * i + j] = Math.abs(cosines[3 * i + j]!) + PARALLEL;
      reach += b[j]! * sizes[3 * i + j]!;
    }
    if (Math.abs(apart[i]!) > reach + TOUCHING) return false;
  }
  for (let j = 0; j < 3; j++) {
    const distance = apart[0] * cosines[j]! + apart[1] * cosines[3 + j]! + apart[2] * cosines[6 + j]!;
    const reach = b[j]! + a[0] * sizes[j]! + a[1] * sizes[3 + j]! + a[2] * sizes[6 + j]!;
    if (Math.abs(distance) > reach + TOUCHING) return false;
  }
  for (let i = 0; i < 3; i++) {
    const i1 = (i + 1) % 3;
    const i2 = (i + 2) % 3;
    for (let j = 0; j < 3; j++) {
      const j1 = (j + 1) % 3;
      const j2 = (j + 2) % 3;
      const distance = apart[i2]! * cosines[3 * i1 + j]! - apart[i1]! * cosines[3 * i2 + j]!;
      const reachA = a[i1]! * sizes[3 * i2 + j]! + a[i2]! * sizes[3 * i1 + j]!;
      const reachB = b[j1]! * sizes[3 * i + j2]! + b[j2]! * sizes[3 * i + j1]!;
      if (Math.abs(distance) > reachA + reachB + TOUCHING) return false;
    }
  }
  return true;
}

export function sphereTouchesBox(box: OrientedBox, center: Point3, radius: number): boolean {
  let squared = 0;
  for (let i = 0; i < 3; i++) {
    const own = box.axes[i]!;
    const along = center.x * own[0] + center.y * own[1] + center.z * own[2] - dot(box.center, own);
    squared += (along - clamp(along, -box.half[i]!, box.half[i]!)) ** 2;
  }
  return squared <= (radius + TOUCHING) ** 2;
}

/** Where a point of a body's shape lies in the world, and how the shape is turned. */
export function shapeWorldPose(
  body: Body,
  index: number,
  local: Point3 | Triple = ORIGIN,
  out = emptyPose(),
): ShapePose {
  const { center, quaternion } = out;
  const orientation = body.shapeOrientations[index]!;
  orientation.vmult(copyPoint(local, center), center).vadd(body.shapeOffsets[index]!, center);
  body.pointToWorldFrame(center, center);
  body.quaternion.mult(orientation, quaternion);
  return out;
}

export function shapeLocalBox(shape: Shape): LocalBox | null {
  const known = localBoxes.get(shape);
  if (known) return known;
  const min = new Vector3().setScalar(Number.POSITIVE_INFINITY);
  const max = min.clone().negate();
  const points = shape instanceof ConvexPolyhedron ? shape.vertices : [];
  for (const point of shape instanceof Trimesh ? [shape.aabb.lowerBound, shape.aabb.upperBound] : points) {
    min.min(point);
    max.max(point);
  }
  if (!Number.isFinite(min.lengthSq() + max.lengthSq())) return null;
  const box = { center: axis.lerpVectors(min, max, 0.5).toArray(), half: max.sub(min).multiplyScalar(0.5) };
  localBoxes.set(shape, box);
  return box;
}

/** A prism counts as the box round it; a shape without any bounds never blocks. */
export function shapeOverlapsBox(box: OrientedBox, body: Body, index: number): boolean {
  const shape = body.shapes[index]!;
  const local = shape instanceof Box ? null : shapeLocalBox(shape);
  const { center, quaternion } = shapeWorldPose(body, index, local?.center, shapePose);
  const half = shape instanceof Box ? shape.halfExtents : local?.half;
  if (half) return boxesOverlap(box, orientedBox(center, half, quaternion, shapeBox));
  const radius = shape instanceof Sphere ? shape.radius : shape.boundingSphereRadius;
  return Number.isFinite(radius) && sphereTouchesBox(box, center, radius);
}

function emptyPose(): ShapePose {
  return { center: new Vec3(), quaternion: new Quaternion() };
}

function setTriple(out: Triple, x: number, y: number, z: number): void {
  out[0] = x;
  out[1] = y;
  out[2] = z;
}

function dot(a: Readonly<Triple>, b: Readonly<Triple>): number {
  return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}
