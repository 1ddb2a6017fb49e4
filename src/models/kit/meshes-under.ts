import { Mesh, type Object3D } from 'three';

/** An object's meshes in the order of its tree, shown or hidden, with itself where it is one. */
export function meshesUnder(root: Object3D): Mesh[] {
  const meshes: Mesh[] = [];
  root.traverse((node) => node instanceof Mesh && meshes.push(node));
  return meshes;
}
