import { InstancedMesh, Matrix4, type Mesh } from 'three';
import type { HeightAt } from '../../../engine/contracts/ground-queries';

export interface SupportGap {
  /** m between the ground and the vertex nearest to it; +∞ without vertices. */
  minGap: number;
  vertices: number;
}

/** How far a point of the world lies above the ground, m; the ground may have any shape. */
export type GapAt = (x: number, y: number, z: number) => number;

const instanceToWorld = new Matrix4();

/** Over every vertex of every mesh and instance. The world matrices are taken as they are. */
export function smallestGap(meshes: readonly Mesh[], gapAt: GapAt): SupportGap {
  let minGap = Infinity;
  let vertices = 0;
  for (const mesh of meshes) {
    const { array, count } = mesh.geometry.getAttribute('position');
    const instanced = mesh instanceof InstancedMesh ? mesh : undefined;
    for (let instance = 0; instance < (instanced?.count ?? 1); instance++) {
      instanced?.getMatrixAt(instance, instanceToWorld);
      const m = (instanced ? instanceToWorld.premultiply(mesh.matrixWorld) : mesh.matrixWorld).elements;
      for (let at = 0; at < 3 * count; at += 3) {
        const x = array[at]!;
        const y = array[at + 1]!;
        const z = array[at + 2]!;
        const gap = gapAt(
          m[0] * x + m[4] * y + m[8] * z + m[12],
          m[1] * x + m[5] * y + m[9] * z + m[13],
          m[2] * x + m[6] * y + m[10] * z + m[14],
        );
        if (gap < minGap) minGap = gap;
      }
      vertices += count;
    }
  }
  return { minGap, vertices };
}

export function supportGap(meshes: readonly Mesh[], height: HeightAt): SupportGap {
  return smallestGap(meshes, (x, y, z) => y - height(x, z));
}

export function lowestPointY(mesh: Mesh): number {
  return smallestGap([mesh], (_x, y) => y).minGap;
}
