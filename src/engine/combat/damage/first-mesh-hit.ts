import { InstancedMesh, Matrix3, Matrix4, type Mesh, Ray, Sphere, Vector3 } from 'three';
import { segmentWithinRadius } from '../../../math/segments';
import type { Point3 } from '../../../math/vectors';
import { crossMesh, MeshCrossing, sphereOfFaces } from './mesh-crossing';

/** Where a segment met a mesh. Its owner keeps one and hands it in again: copy what must last. */
export class MeshHit {
  /** In the world. */
  readonly point = new Vector3();
  /** Of the struck face, in the world; of a face met from behind it points along the segment. */
  readonly normal = new Vector3();
  /** 0..1 along the segment. */
  fraction = 0;
  triangle = 0;
  /** Of an instanced mesh only. */
  instanceId: number | undefined;
}

interface MeshHitOptions {
  /** Faces are met from behind too, whatever their material says. */
  readonly twoSided?: boolean;
  /** Without it every mesh of the list counts, hidden or not. */
  readonly accepts?: (mesh: Mesh) => boolean;
}

/** m: a shorter segment has no direction. */
const SHORTEST = 1e-8;

const ray = new Ray();
const nearest = new MeshCrossing();
const sphere = new Sphere();
const instanceToWorld = new Matrix4();
const normalToWorld = new Matrix3();

/**
 * The first of the meshes that the segment meets, with the place in `hit`; nothing is allocated. The meshes' world
 * matrices are taken as they are, and their children are not searched.
 */
export function firstMeshHit<M extends Mesh>(
  meshes: readonly M[],
  from: Readonly<Point3>,
  to: Readonly<Point3>,
  hit: MeshHit,
  options?: MeshHitOptions,
): M | undefined {
  ray.origin.copy(from);
  const length = ray.direction.copy(to).sub(from).length();
  if (!(length >= SHORTEST)) return undefined;
  ray.direction.divideScalar(length);
  nearest.mesh = undefined;
  nearest.distance = length;
  let first: M | undefined;
  for (let index = 0; index < meshes.length; index++) {
    const mesh = meshes[index]!;
    if (options?.accepts && !options.accepts(mesh)) continue;
    const faces = sphereOfFaces(mesh.geometry);
    const instanced = mesh instanceof InstancedMesh ? mesh : undefined;
    for (let instance = 0; instance < (instanced?.count ?? 1); instance++) {
      let toWorld = mesh.matrixWorld;
      if (instanced) {
        instanced.getMatrixAt(instance, instanceToWorld);
        toWorld = instanceToWorld.premultiply(toWorld);
      }
      // What is scaled to nothing has no radius, and no inverse either.
      sphere.copy(faces).applyMatrix4(toWorld);
      if (sphere.radius <= 0 || !segmentWithinRadius(from, to, sphere.center, sphere.radius)) continue;
      if (!crossMesh(mesh, ray, nearest, options?.twoSided, toWorld)) continue;
      first = mesh;
      hit.instanceId = instanced && instance;
      normalToWorld.getNormalMatrix(toWorld);
    }
  }
  if (!first) return undefined;
  hit.point.copy(nearest.point);
  hit.normal.copy(nearest.normal).applyNormalMatrix(normalToWorld);
  hit.fraction = nearest.distance / length;
  hit.triangle = nearest.triangle;
  return first;
}
