import { type Object3D, Vector3 } from 'three';

interface CylinderSize {
  /** m */
  radius: number;
  /** Where it ends along the object's own z axis, m. */
  front: number;
  rear: number;
}

const from = new Vector3();
const way = new Vector3();

/** Where a segment of the world first enters a cylinder round an object's z axis. */
export function segmentCylinderHit(
  a: Vector3,
  b: Vector3,
  object: Object3D,
  { radius, front, rear }: CylinderSize,
): { fraction: number; point: Vector3 } | undefined {
  object.updateWorldMatrix(true, false);
  object.worldToLocal(from.copy(a));
  object.worldToLocal(way.copy(b)).sub(from);
  let enter = 0;
  let leave = 1;
  if (Math.abs(way.z) < 1e-10) {
    if (from.z < rear || from.z > front) return undefined;
  } else {
    const ends = [(rear - from.z) / way.z, (front - from.z) / way.z];
    enter = Math.max(enter, Math.min(...ends));
    leave = Math.min(leave, Math.max(...ends));
  }
  const square = way.x ** 2 + way.y ** 2;
  const half = from.x * way.x + from.y * way.y;
  const outside = from.x ** 2 + from.y ** 2 - radius ** 2;
  if (square < 1e-12) {
    if (outside > 0) return undefined;
  } else {
    const discriminant = half ** 2 - square * outside;
    if (discriminant < 0) return undefined;
    const root = Math.sqrt(discriminant);
    enter = Math.max(enter, (-half - root) / square);
    leave = Math.min(leave, (-half + root) / square);
  }
  return enter > leave ? undefined : { fraction: enter, point: new Vector3().lerpVectors(a, b, enter) };
}
