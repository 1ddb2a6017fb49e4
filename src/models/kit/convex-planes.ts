import { type BufferGeometry, Vector3 } from 'three';
import type { Triple } from '../../math/vectors';

/** A point p lies inside when normal · p ≤ offset. */
export interface FacePlane {
  readonly normal: Readonly<Triple>;
  readonly offset: number;
}

/** How far a corner may stand out of a face, in the lengths of a unit geometry, before the solid counts as hollow. */
const ROUNDING = 0.00003;

const a = new Vector3();
const b = new Vector3();
const c = new Vector3();

/** The faces of a convex geometry, each once however many triangles share it; undefined when it is not convex. */
export function convexPlanes(geometry: BufferGeometry): FacePlane[] | undefined {
  const positions = geometry.getAttribute('position');
  const { index } = geometry;
  const planes = new Map<string, FacePlane>();
  for (let corner = 0; corner < (index ?? positions).count; corner += 3) {
    a.fromBufferAttribute(positions, index ? index.getX(corner) : corner);
    b.fromBufferAttribute(positions, index ? index.getX(corner + 1) : corner + 1);
    c.fromBufferAttribute(positions, index ? index.getX(corner + 2) : corner + 2);
    const normal = b.sub(a).cross(c.sub(a));
    if (normal.lengthSq() < 1e-12) continue;
    const offset = normal.normalize().dot(a);
    const key = [normal.x, normal.y, normal.z, offset].map((value) => value.toFixed(5)).join();
    if (!planes.has(key)) planes.set(key, { normal: normal.toArray(), offset });
  }
  const faces = [...planes.values()];
  for (let corner = 0; corner < positions.count; corner++) {
    a.fromBufferAttribute(positions, corner);
    if (faces.some((face) => heightOver(face, a) > ROUNDING)) return undefined;
  }
  return faces;
}

/** Positive outside the face. */
function heightOver({ normal, offset }: FacePlane, point: Vector3): number {
  return normal[0] * point.x + normal[1] * point.y + normal[2] * point.z - offset;
}

/** The margin widens the solid, in the lengths of the point's frame. */
export function isWithinPlanes(planes: readonly FacePlane[], point: Vector3, margin: number): boolean {
  for (const plane of planes) if (heightOver(plane, point) > margin) return false;
  return true;
}

/** Where a segment (its start and its way, in the geometry's own frame) enters the solid: 0..1, 0 from inside. */
export function entryThroughPlanes(planes: readonly FacePlane[], start: Vector3, way: Vector3): number | undefined {
  let enter = 0;
  let leave = 1;
  for (const plane of planes) {
    const { normal } = plane;
    const approach = normal[0] * way.x + normal[1] * way.y + normal[2] * way.z;
    const height = heightOver(plane, start);
    if (Math.abs(approach) < 1e-10) {
      if (height > 1e-8) return undefined;
      continue;
    }
    if (approach > 0) leave = Math.min(leave, -height / approach);
    else enter = Math.max(enter, -height / approach);
    if (enter > leave) return undefined;
  }
  return enter;
}
