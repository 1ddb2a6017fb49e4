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

/** By the names of whatever a scene shows that is no longer as it was before `run`: the greatest change of a number of its pose. */
export function stirringOf(scene: Object3D, run: () => void): Map<string, number> {
  const poses = new Map<Mesh, number[]>();
  scene.updateMatrixWorld();
  scene.traverseVisible((node) => {
    if ((node as Mesh).isMesh && node.layers.mask === 1) poses.set(node as Mesh, poseOf(node as InstancedMesh));
  });
  run();
  scene.updateMatrixWorld();
  const stirring = new Map<string, number>();
  for (const [mesh, before] of poses) {
    const name = nameOf(mesh);
    const now = poseOf(mesh as InstancedMesh);
    const isSameLength = now.length === before.length;
    const change = now.reduce((most, value, at) => Math.max(most, Math.abs(value - before[at]!)), 0);
    if (isSameLength && change < 1e-5) continue;
    stirring.set(name, Math.max(stirring.get(name) ?? 0, isSameLength ? change : 0));
  }
  return stirring;
}

export const whatStirs = (scene: Object3D, run: () => void): string[] => [...stirringOf(scene, run).keys()].sort();
