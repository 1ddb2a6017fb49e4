import { type Box3, type BufferGeometry, type Mesh, Vector3 } from 'three';
import { entryThroughPlanes, type FacePlane, isWithinPlanes } from '../kit/convex-planes';

export interface SegmentHit {
  /** 0 at the start of the segment, 1 at its end. */
  fraction: number;
  /** In the world. */
  point: Vector3;
}

const start = new Vector3();
const path = new Vector3();

/** The faces of a convex form of the model files; undefined for any other geometry. */
export function formPlanes(geometry: BufferGeometry): readonly FacePlane[] | undefined {
  return geometry.userData.fleetPlanes;
}

/** The point is in the geometry's own frame; the margin widens convex forms, in the lengths of that frame. */
export function pointInFleetMesh(geometry: BufferGeometry, point: Vector3, margin = 0): boolean {
  const planes = formPlanes(geometry);
  return planes ? isWithinPlanes(planes, point, margin) : boundsOf(geometry).containsPoint(point);
}

/** Where a segment between two world points first enters the mesh: its faces when it is convex, else its box. */
export function segmentHitFleetMesh(from: Vector3, to: Vector3, mesh: Mesh): SegmentHit | undefined {
  mesh.updateWorldMatrix(true, false);
  mesh.worldToLocal(start.copy(from));
  mesh.worldToLocal(path.copy(to)).sub(start);
  const planes = formPlanes(mesh.geometry);
  const fraction = planes ? entryThroughPlanes(planes, start, path) : entryIntoBox(boundsOf(mesh.geometry));
  return fraction === undefined ? undefined : { fraction, point: from.clone().lerp(to, fraction) };
}

function entryIntoBox({ min, max }: Box3): number | undefined {
  let enter = 0;
  let leave = 1;
  for (const axis of ['x', 'y', 'z'] as const) {
    const way = path[axis];
    if (Math.abs(way) < 1e-10) {
      if (start[axis] < min[axis] || start[axis] > max[axis]) return undefined;
      continue;
    }
    const low = (min[axis] - start[axis]) / way;
    const high = (max[axis] - start[axis]) / way;
    enter = Math.max(enter, Math.min(low, high));
    leave = Math.min(leave, Math.max(low, high));
    if (enter > leave) return undefined;
  }
  return enter;
}

function boundsOf(geometry: BufferGeometry): Box3 {
  if (!geometry.boundingBox) geometry.computeBoundingBox();
  return geometry.boundingBox as Box3;
}
