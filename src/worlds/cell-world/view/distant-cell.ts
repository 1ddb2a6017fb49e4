import { type BufferGeometry, Float32BufferAttribute, Mesh, type Object3D, SphereGeometry, TubeGeometry } from 'three';
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js';
import { type CellBodyOptions, type CellBodyRig, createCellBody } from '../../cell-creatures/bodies/cell-body';
import { addMesh, cellMaterial, listOf } from '../../cell-creatures/meshes';
import { TissueMaterial } from '../../cell-creatures/tissue-material';

/** Balls and tubes with half as many parts each way: nobody comes near. */
function coarseForm(geometry: BufferGeometry): BufferGeometry {
  if (geometry instanceof SphereGeometry) {
    const { radius, widthSegments, heightSegments } = geometry.parameters;
    return new SphereGeometry(radius, widthSegments / 2, heightSegments / 2);
  }
  if (geometry instanceof TubeGeometry) {
    const { path, tubularSegments, radius } = geometry.parameters;
    return new TubeGeometry(path, Math.ceil(tubularSegments / 2), radius, 4);
  }
  return geometry.clone();
}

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
    const geometry: BufferGeometry = coarseForm(node.geometry).applyMatrix4(toCell.clone().multiply(node.matrixWorld));
    const colours = listOf(geometry.getAttribute('position').count, () => color.toArray()).flat();
    geometries.push(geometry.setAttribute('color', new Float32BufferAttribute(colours, 3)));
    solids.push(node);
  });
  for (const solid of solids) solid.removeFromParent();
  addMesh(group, mergeGeometries(geometries), Object.assign(cellMaterial(0xffffff), { vertexColors: true }));
  return cell;
}
