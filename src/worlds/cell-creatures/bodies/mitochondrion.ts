import { CapsuleGeometry, Group, type Object3D } from 'three';
import type { Triple } from '../../../math/vectors';
import { addMesh, addTube, cellMaterial, listOf } from '../meshes';

/** A bean with a folded crista on its front. `like` lends its geometries and materials, so both are drawn in one call. */
export function addMitochondrion(
  parent: Object3D,
  position: Readonly<Triple>,
  yaw: number,
  colour: number,
  scale = 1,
  like?: Group,
): Group {
  const group = like?.clone() ?? new Group();
  if (!like) {
    addMesh(group, new CapsuleGeometry(0.36, 0.86, 5, 12), cellMaterial(colour), undefined, [1, 1, 0.75]);
    const folds = listOf<Triple>(14, (step) => [0.23 * Math.sin(2.9 * step), -0.65 + 0.1 * step, 0.29]);
    addTube(group, folds, 0.055, cellMaterial(0xffd39d, 0x5d3d1e));
  }
  group.position.set(...position);
  group.rotation.set(0.15, yaw, 0.5);
  group.scale.setScalar(scale);
  parent.add(group);
  return group;
}
