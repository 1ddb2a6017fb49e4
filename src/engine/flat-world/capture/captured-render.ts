/*
 * Lists the meshes below some starting nodes with pose, geometry, material and instances, in a
 * form that can be stored. captureRender first brings the world matrices up to date, then gathers
 * the meshes, then expresses each one in the root's frame. capturePose and captureInstances do the
 * plain copying and also serve single objects.
 */
import { type InstancedMesh, Matrix4, type Mesh, type Object3D, Quaternion, Vector3 } from 'three';
import { toQuadruple, toTriple } from '../../../math/vectors';
import type { CapturedRender } from '../../contracts/original-world';
import type { CapturedPose, PlainRecord } from '../../contracts/structure-blueprint';
import { toPlainData } from './plain-data';
import type { SourceCatalogue } from './source-catalogue';

/**
 * Scratch objects shared by all calls. Each mesh overwrites them, so capturePose has to read them
 * out before the next one is decomposed.
 */
const intoRoot = new Matrix4();
const place = new Matrix4();
const position = new Vector3();
const quaternion = new Quaternion();
const scale = new Vector3();

export function capturePose({
  position,
  quaternion,
  scale,
}: Pick<Object3D, 'position' | 'quaternion' | 'scale'>): CapturedPose {
  return { position: toTriple(position), quaternion: toQuadruple(quaternion), scale: toTriple(scale) };
}

/** Every mesh under the root, placed in the root's frame. What is drawn for it elsewhere is looked for under `from`. */
export function captureRender(
  root: Object3D,
  catalogue: SourceCatalogue,
  from: readonly Object3D[] = [root],
): CapturedRender[] {
  // Parents are updated as well as children; a stale matrix here would shift every mesh by the
  // same error.
  root.updateWorldMatrix(true, true);
  intoRoot.copy(root.matrixWorld).invert();
  // The starting nodes may lie inside one another; the set keeps a mesh from being listed twice.
  const meshes = new Set<Mesh>();
  for (const start of from) {
    start.updateWorldMatrix(true, true);
    start.traverse((node) => void ((node as Mesh).isMesh && meshes.add(node as Mesh)));
  }
  return [...meshes].map((mesh) => {
    // With an unturned, unscaled root at x = 10, a mesh at world x = 12 is recorded at x = 2.
    place.multiplyMatrices(intoRoot, mesh.matrixWorld).decompose(position, quaternion, scale);
    return {
      name: mesh.name,
      geometryRef: catalogue.geometryRef(mesh.geometry),
      material: catalogue.material(mesh.material),
      ...capturePose({ position, quaternion, scale }),
      castShadow: mesh.castShadow,
      receiveShadow: mesh.receiveShadow,
      userData: toPlainData(mesh.userData) as PlainRecord,
      details: catalogue.details(mesh),
      ...((mesh as InstancedMesh).isInstancedMesh && captureInstances(mesh as InstancedMesh)),
    };
  });
}

/**
 * A matrix takes 16 numbers and the buffer may have room for more instances than are drawn: a
 * count of 3 keeps the first 48.
 */
export function captureInstances({ count, instanceMatrix }: InstancedMesh): { count: number; instances: number[] } {
  return { count, instances: Array.from(instanceMatrix.array.subarray(0, count * 16)) };
}
