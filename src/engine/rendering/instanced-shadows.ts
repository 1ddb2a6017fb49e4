import { type InstancedMesh, type Material, MeshDepthMaterial, type SkinnedMesh } from 'three';

const plain = new MeshDepthMaterial();
const coloured = new MeshDepthMaterial();
const skinned = new MeshDepthMaterial();

/**
 * The renderer has one depth material for all, and looks its program up anew whenever single, instanced and skinned meshes
 * take turns: dozens of times in a frame, and now and then it compiles one. With one for each kind it never does.
 */
export function giveDepthMaterial(mesh: InstancedMesh | SkinnedMesh): void {
  // A shadow with holes needs the renderer's own.
  if ((mesh.material as Material).alphaTest !== 0) return;
  mesh.customDepthMaterial ??= 'isSkinnedMesh' in mesh ? skinned : mesh.instanceColor ? coloured : plain;
}
