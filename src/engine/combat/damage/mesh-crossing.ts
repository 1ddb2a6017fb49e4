import {
  Box3,
  type BufferGeometry,
  DoubleSide,
  type Material,
  Matrix4,
  type Mesh,
  Ray,
  Triangle,
  Vector3,
} from 'three';
import { SlabRay } from '../../../math/slab-ray';

/** The nearest face that a segment has met so far. */
export class MeshCrossing {
  mesh?: Mesh;
  triangle = 0;
  /** m from the start; what lies farther is not looked at. */
  distance = 0;
  /** In the world. */
  readonly point = new Vector3();
  /** In the mesh's own frame. */
  readonly normal = new Vector3();
}

/** Triangles that follow each other lie side by side: so many share one pair of bounds. */
const RUN = 24;
/** Flat runs have no thickness; in the mesh's units. */
const PADDING = 1e-4;

const runsOf = new WeakMap<BufferGeometry, Float64Array>();
const toMesh = new Matrix4();
const local = new Ray();
const step = new Vector3();
const point = new Vector3();
const face = new Triangle();
const slabs = new SlabRay();

/**
 * Notes the mesh's first face on the ray if it is nearer than `nearest`. A hull has thousands of them, and the aim
 * preview asks in every step: the renderer's own ray would try them all.
 */
export function crossMesh(mesh: Mesh, ray: Ray, nearest: MeshCrossing): void {
  const { geometry, matrixWorld } = mesh;
  local.copy(ray).applyMatrix4(toMesh.copy(matrixWorld).invert());
  slabs.aim(local.origin, ray.at(nearest.distance, step).applyMatrix4(toMesh).sub(local.origin));
  const runs = boundsOfRuns(geometry);
  const triangles = triangleCount(geometry);
  const isOneSided = (mesh.material as Material).side !== DoubleSide;
  for (let run = 0; 6 * run < runs.length; run++) {
    if (!slabs.meet(runs, 6 * run, 0, 1)) continue;
    for (let triangle = run * RUN; triangle < Math.min(triangles, (run + 1) * RUN); triangle++) {
      readFace(geometry, triangle);
      if (!local.intersectTriangle(face.a, face.b, face.c, isOneSided, point)) continue;
      const distance = ray.origin.distanceTo(point.applyMatrix4(matrixWorld));
      if (nearest.mesh ? distance >= nearest.distance : distance > nearest.distance) continue;
      nearest.mesh = mesh;
      nearest.triangle = triangle;
      nearest.distance = distance;
      nearest.point.copy(point);
      face.getNormal(nearest.normal);
    }
  }
}

function triangleCount(geometry: BufferGeometry): number {
  return (geometry.index ?? geometry.getAttribute('position')).count / 3;
}

function readFace(geometry: BufferGeometry, triangle: number): void {
  const { index } = geometry;
  const at = 3 * triangle;
  const places = geometry.getAttribute('position');
  if (index) face.setFromAttributeAndIndices(places, index.getX(at), index.getX(at + 1), index.getX(at + 2));
  else face.setFromAttributeAndIndices(places, at, at + 1, at + 2);
}

function boundsOfRuns(geometry: BufferGeometry): Float64Array {
  let runs = runsOf.get(geometry);
  if (runs) return runs;
  const triangles = triangleCount(geometry);
  runs = new Float64Array(6 * Math.ceil(triangles / RUN));
  const box = new Box3();
  for (let run = 0; 6 * run < runs.length; run++) {
    box.makeEmpty();
    for (let triangle = run * RUN; triangle < Math.min(triangles, (run + 1) * RUN); triangle++) {
      readFace(geometry, triangle);
      box.expandByPoint(face.a).expandByPoint(face.b).expandByPoint(face.c);
    }
    box.expandByScalar(PADDING);
    box.min.toArray(runs, 6 * run);
    box.max.toArray(runs, 6 * run + 3);
  }
  runsOf.set(geometry, runs);
  return runs;
}
