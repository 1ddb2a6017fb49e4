import { type BufferGeometry, Matrix4, type Mesh, Raycaster, Vector3 } from 'three';
import type { SegmentHit } from '../../../models/fleet/fleet-hits';
import { convexPlanes, entryThroughPlanes, type FacePlane } from '../../../models/kit/convex-planes';
import { NATURE_GEOMETRIES } from './nature-geometries';

/** `null` marks a geometry that is no solid. */
const planesOf = new WeakMap<BufferGeometry, readonly FacePlane[] | null>();
const inverseOf = new WeakMap<Mesh, Matrix4>();

const caster = new Raycaster();
const start = new Vector3();
const path = new Vector3();

/** The faces of a geometry that a segment can be clipped against; undefined where only a ray can tell. */
export function convexFacePlanes(geometry: BufferGeometry): readonly FacePlane[] | undefined {
  let planes = planesOf.get(geometry);
  if (planes === undefined) {
    planes = geometry === NATURE_GEOMETRIES.frond ? null : (convexPlanes(geometry) ?? null);
    planesOf.set(geometry, planes);
  }
  return planes ?? undefined;
}

/** Where a segment first enters one of the meshes. Their places are remembered: `refresh` says that they have moved. */
export function segmentHitMeshes(
  a: Vector3,
  b: Vector3,
  meshes: readonly Mesh[],
  refresh = false,
): SegmentHit | undefined {
  let fraction = Number.POSITIVE_INFINITY;
  for (const mesh of meshes) {
    const planes = convexFacePlanes(mesh.geometry);
    fraction = Math.min(fraction, planes ? clipAgainst(planes, a, b, mesh, refresh) : castAgainst(a, b, mesh));
  }
  return fraction === Number.POSITIVE_INFINITY
    ? undefined
    : { point: new Vector3().lerpVectors(a, b, fraction), fraction };
}

function castAgainst(a: Vector3, b: Vector3, mesh: Mesh): number {
  const length = path.subVectors(b, a).length();
  if (length < 1e-8) return Number.POSITIVE_INFINITY;
  caster.set(a, path.divideScalar(length));
  caster.near = 0;
  caster.far = length;
  const [hit] = caster.intersectObject(mesh, false);
  return hit ? hit.distance / length : Number.POSITIVE_INFINITY;
}

function clipAgainst(planes: readonly FacePlane[], a: Vector3, b: Vector3, mesh: Mesh, refresh: boolean): number {
  const inverse = inverseMatrix(mesh, refresh);
  start.copy(a).applyMatrix4(inverse);
  path.copy(b).applyMatrix4(inverse).sub(start);
  return entryThroughPlanes(planes, start, path) ?? Number.POSITIVE_INFINITY;
}

function inverseMatrix(mesh: Mesh, refresh: boolean): Matrix4 {
  let inverse = inverseOf.get(mesh);
  if (!inverse) {
    inverse = new Matrix4();
    inverseOf.set(mesh, inverse);
  } else if (!refresh) return inverse;
  return inverse.copy(mesh.matrixWorld).invert();
}
