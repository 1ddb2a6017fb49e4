import type { InstancedMesh, Matrix4 } from 'three';

/** `setMatrixAt` for what moves in every step: three's own is slower, and leaves all sixteen numbers on the heap. */
export function placeInstance({ instanceMatrix }: InstancedMesh, index: number, matrix: Matrix4): void {
  instanceMatrix.array.set(matrix.elements, 16 * index);
  instanceMatrix.needsUpdate = true;
}
