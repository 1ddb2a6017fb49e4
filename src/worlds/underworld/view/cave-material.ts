import { type BufferGeometry, Mesh, MeshStandardMaterial, type Object3D } from 'three';
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js';
import { fileUnder, getOrMake } from '../../../math/maps';
import type { Triple } from '../../../math/vectors';

const GLOW = 1.7;

const materials = new Map<string, MeshStandardMaterial>();

/** The paint of all that never breaks down here; shared by colour, so never change one. */
export function caveMaterial(colour: number, glows = false): MeshStandardMaterial {
  return getOrMake(materials, `${colour}:${glows}`, () => {
    const material = new MeshStandardMaterial({ color: colour, flatShading: true, roughness: 0.78, metalness: 0.25 });
    if (glows) material.setValues({ emissive: colour, emissiveIntensity: GLOW });
    return material;
  });
}

/** Adds a mesh in the cave's paint: scaled, turned about its x, y and z (rad), and placed. */
export function addCaveMesh(
  parent: Object3D,
  geometry: BufferGeometry,
  colour: number,
  size: Readonly<Triple>,
  position: Readonly<Triple>,
  { rotation, glows = false }: { rotation?: Readonly<Triple>; glows?: boolean } = {},
): Mesh {
  const mesh = new Mesh(geometry, caveMaterial(colour, glows));
  mesh.scale.fromArray(size);
  mesh.position.fromArray(position);
  if (rotation) mesh.rotation.set(...rotation);
  mesh.castShadow = !glows;
  mesh.receiveShadow = !glows;
  parent.add(mesh);
  return mesh;
}

/** Bakes the group's own meshes in standard materials into one mesh a material. What glows has no part in shadows. */
export function mergeStaticMeshes<Group extends Object3D>(group: Group): Group {
  group.updateMatrixWorld(true);
  const copies = new Map<MeshStandardMaterial, BufferGeometry[]>();
  for (const child of [...group.children]) {
    if (!(child instanceof Mesh && child.material instanceof MeshStandardMaterial)) continue;
    const geometry: BufferGeometry = child.geometry;
    const copy = geometry.index ? geometry.toNonIndexed() : geometry.clone();
    // Only geometries with the same attributes merge, and plain paint reads no picture.
    if (!child.material.map) copy.deleteAttribute('uv');
    fileUnder(copies, child.material, copy.applyMatrix4(child.matrix));
    group.remove(child);
  }
  for (const [material, pieces] of copies) {
    const mesh = new Mesh(mergeGeometries(pieces), material);
    mesh.castShadow = material.emissive.getHex() === 0;
    mesh.receiveShadow = mesh.castShadow;
    group.add(mesh);
    for (const piece of pieces) piece.dispose();
  }
  return group;
}
