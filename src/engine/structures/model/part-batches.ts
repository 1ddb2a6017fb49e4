import { InstancedMesh, type Material, Matrix4, type Object3D } from 'three';
import { fileUnder } from '../../../math/maps';
import type { StructurePart } from './structure-part';

const hidden = new Matrix4().makeScale(0, 0, 0);

/**
 * Draws all parts of one shape and colour in one go. The single meshes move to a root that is never drawn. Returns the
 * number of draws.
 */
export function batchParts(parts: Iterable<StructurePart>, drawn: Object3D, undrawn: Object3D): number {
  const groups = new Map<string, StructurePart[]>();
  for (const part of parts) fileUnder(groups, `${part.m.geometry.id}:${(part.m.material as Material).id}`, part);
  for (const group of groups.values()) {
    drawn.add(drawTogether(group));
    for (const { m } of group) undrawn.add(m);
  }
  return groups.size;
}

function drawTogether(group: readonly StructurePart[]): InstancedMesh {
  const { geometry, material, castShadow } = group[0]!.m;
  const mesh = new InstancedMesh(geometry, material, group.length);
  mesh.castShadow = castShadow;
  mesh.receiveShadow = true;
  group.forEach((part, index) => {
    part.batch = { mesh, index };
    part.m.visible = false;
    drawInBatch(part);
  });
  mesh.computeBoundingSphere();
  return mesh;
}

/** Draws the part where its mesh is now. */
export function drawInBatch({ m, batch }: StructurePart): void {
  m.updateMatrix();
  batch?.mesh.setMatrixAt(batch.index, m.matrix);
  if (batch) batch.mesh.instanceMatrix.needsUpdate = true;
}

/** From now on the part is drawn by its own mesh. */
export function leaveBatch({ m, batch }: StructurePart): void {
  batch?.mesh.setMatrixAt(batch.index, hidden);
  if (batch) batch.mesh.instanceMatrix.needsUpdate = true;
  m.visible = true;
}

/** Shows or hides everything that is drawn in batches under the root. */
export function showBatches(root: Object3D, visible: boolean): void {
  for (const child of root.children) if ((child as InstancedMesh).isInstancedMesh) child.visible = visible;
}

export function disposeBatches(root: Object3D): void {
  for (const child of root.children) if ((child as InstancedMesh).isInstancedMesh) (child as InstancedMesh).dispose();
}
