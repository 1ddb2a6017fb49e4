import { type BufferGeometry, Float32BufferAttribute, Mesh, type Object3D } from 'three';
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js';
import { type CellBodyOptions, type CellBodyRig, createCellBody } from '../../cell-creatures/bodies/cell-body';
import { addMesh, cellMaterial, listOf } from '../../cell-creatures/meshes';
import { TissueMaterial } from '../../cell-creatures/tissue-material';

/** A cell that only bobs in the distance and is never hurt: all that is solid in it becomes one mesh. */
export function createDistantCell(parent: Object3D, options: CellBodyOptions): CellBodyRig {
  const cell = createCellBody(parent, options);
  const { group } = cell;
  group.updateWorldMatrix(true, true);
  const toCell = group.matrixWorld.clone().invert();
  const solids: Mesh[] = [];
  const geometries: BufferGeometry[] = [];
  group.traverse((node) => {
    if (!(node instanceof Mesh && node.material instanceof TissueMaterial)) return;
    const { color } = node.material;
    const geometry: BufferGeometry = node.geometry.clone().applyMatrix4(toCell.clone().multiply(node.matrixWorld));
    const colours = listOf(geometry.getAttribute('position').count, () => color.toArray()).flat();
    geometries.push(geometry.setAttribute('color', new Float32BufferAttribute(colours, 3)));
    solids.push(node);
  });
  for (const solid of solids) solid.removeFromParent();
  addMesh(group, mergeGeometries(geometries), Object.assign(cellMaterial(0xffffff), { vertexColors: true }));
  return cell;
}
