import type { InstancedMesh, Material, Mesh, MeshStandardMaterial, Object3D } from 'three';

const nameOf = (node: Object3D | null): string => (node ? node.name || nameOf(node.parent) : '');

/** All by which a thing can be seen to move, breathe or glow. */
function poseOf(mesh: InstancedMesh): number[] {
  const {
    emissiveIntensity = 0,
    opacity,
    color,
  } = [mesh.material].flat()[0] as Material & Partial<MeshStandardMaterial>;
  const copies = mesh.isInstancedMesh ? mesh.instanceMatrix.array.slice(0, 16 * mesh.count) : [];
  return [...mesh.matrixWorld.elements, ...copies, emissiveIntensity, opacity, ...(color?.toArray() ?? [])];
}

/** The names of whatever a scene shows that is no longer as it was before `run`. */
export function whatStirs(scene: Object3D, run: () => void): string[] {
  const poses = new Map<Mesh, number[]>();
  scene.updateMatrixWorld();
  scene.traverseVisible((node) => {
    if ((node as Mesh).isMesh && node.layers.mask === 1) poses.set(node as Mesh, poseOf(node as InstancedMesh));
  });
  run();
  scene.updateMatrixWorld();
  const names = [...poses].flatMap(([mesh, before]) => {
    const now = poseOf(mesh as InstancedMesh);
    const isSame = now.length === before.length && now.every((value, at) => Math.abs(value - before[at]!) < 1e-5);
    return isSame ? [] : nameOf(mesh);
  });
  return [...new Set(names)].sort();
}
