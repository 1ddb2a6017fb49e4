import {
  Box3,
  type BufferAttribute,
  type BufferGeometry,
  DoubleSide,
  type InterleavedBufferAttribute,
  type Material,
  Matrix4,
  type Mesh,
  Ray,
  Sphere,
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

/** What is kept of a geometry, for as long as its vertices stay where they are. */
interface KeptBounds {
  places?: BufferAttribute | InterleavedBufferAttribute;
  version: number;
  /** Lower and upper corner of each run of triangles. */
  runs: Float64Array;
  readonly sphere: Sphere;
}

/** Triangles that follow each other lie side by side: so many share one pair of bounds. */
const RUN = 24;
/** Flat runs have no thickness; in the mesh's units. */
const PADDING = 1e-4;

const keptBounds = new WeakMap<BufferGeometry, KeptBounds>();
const toMesh = new Matrix4();
const local = new Ray();
const step = new Vector3();
const point = new Vector3();
const face = new Triangle();
const slabs = new SlabRay();
const runBox = new Box3();
const wholeBox = new Box3();

/**
 * Notes the mesh's first face on the ray if it is nearer than `nearest`, and says whether it did. A hull has thousands
 * of them, and the aim preview asks in every step: the renderer's own ray would try them all.
 * `matrixWorld` is for one instance of an instanced mesh.
 */
export function crossMesh(
  mesh: Mesh,
  ray: Ray,
  nearest: MeshCrossing,
  twoSided = false,
  matrixWorld = mesh.matrixWorld,
): boolean {
  const { geometry } = mesh;
  local.copy(ray).applyMatrix4(toMesh.copy(matrixWorld).invert());
  slabs.aim(local.origin, ray.at(nearest.distance, step).applyMatrix4(toMesh).sub(local.origin));
  const { runs } = boundsOf(geometry);
  const triangles = triangleCount(geometry);
  const isOneSided = !twoSided && (mesh.material as Material).side !== DoubleSide;
  let isNearer = false;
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
      isNearer = true;
    }
  }
  return isNearer;
}

/** Round all faces as they lie now, in the geometry's own frame; empty where there are none. */
export function sphereOfFaces(geometry: BufferGeometry): Readonly<Sphere> {
  return boundsOf(geometry).sphere;
}

function triangleCount(geometry: BufferGeometry): number {
  return ((geometry.index ?? geometry.attributes.position)?.count ?? 0) / 3;
}

function readFace(geometry: BufferGeometry, triangle: number): void {
  const { index } = geometry;
  const at = 3 * triangle;
  const places = geometry.getAttribute('position');
  if (index) face.setFromAttributeAndIndices(places, index.getX(at), index.getX(at + 1), index.getX(at + 2));
  else face.setFromAttributeAndIndices(places, at, at + 1, at + 2);
}

function boundsOf(geometry: BufferGeometry): KeptBounds {
  let bounds = keptBounds.get(geometry);
  if (!bounds) {
    bounds = { version: 0, runs: new Float64Array(0), sphere: new Sphere() };
    keptBounds.set(geometry, bounds);
  }
  const places = geometry.attributes.position;
  if (!places) return bounds;
  const { version } = 'data' in places ? places.data : places;
  if (bounds.places !== places || bounds.version !== version) {
    bounds.places = places;
    bounds.version = version;
    measure(geometry, bounds);
  }
  return bounds;
}

function measure(geometry: BufferGeometry, bounds: KeptBounds): void {
  const triangles = triangleCount(geometry);
  const length = 6 * Math.ceil(triangles / RUN);
  if (bounds.runs.length !== length) bounds.runs = new Float64Array(length);
  wholeBox.makeEmpty();
  for (let run = 0; 6 * run < length; run++) {
    runBox.makeEmpty();
    for (let triangle = run * RUN; triangle < Math.min(triangles, (run + 1) * RUN); triangle++) {
      readFace(geometry, triangle);
      runBox.expandByPoint(face.a).expandByPoint(face.b).expandByPoint(face.c);
    }
    runBox.expandByScalar(PADDING);
    runBox.min.toArray(bounds.runs, 6 * run);
    runBox.max.toArray(bounds.runs, 6 * run + 3);
    wholeBox.union(runBox);
  }
  wholeBox.getBoundingSphere(bounds.sphere);
}
