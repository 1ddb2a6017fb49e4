import { BufferAttribute, CircleGeometry, type InstancedMesh, Mesh, MeshBasicMaterial, type Object3D } from 'three';
import type { TankClass } from '../catalogues/tank-classes';

/** What can be hit and break off: plain meshes, without decals, details and shadows. */
export function fragmentMeshes(root: Object3D): Mesh[] {
  const meshes: Mesh[] = [];
  root.traverse((node) => {
    if ((node as Mesh).isMesh && !(node as InstancedMesh).isInstancedMesh && !node.userData.visualOnly) {
      meshes.push(node as Mesh);
    }
  });
  return meshes;
}

/** The soft dark disc that ties a tank to the ground, also where no shadow falls. */
export function addContactDisc(parent: Object3D, tank: TankClass): Mesh<CircleGeometry, MeshBasicMaterial> {
  const geometry = new CircleGeometry(3.7, 24).rotateX(-Math.PI / 2);
  const vertices = geometry.getAttribute('position').count;
  // Full in the middle, the first vertex, and gone at the rim: a hard edge would cut the tank loose from the ground.
  const shade = new Float32Array(4 * vertices).fill(1);
  for (let vertex = 1; vertex < vertices; vertex++) shade[4 * vertex + 3] = 0;
  geometry.setAttribute('color', new BufferAttribute(shade, 4));
  const disc = new Mesh(
    geometry,
    new MeshBasicMaterial({
      color: 0x10130d,
      opacity: 0.24,
      vertexColors: true,
      transparent: true,
      depthWrite: false,
    }),
  );
  disc.position.y = 0.07;
  disc.scale.set(tank.width, 1, 1.55 * tank.length);
  disc.userData.visualOnly = true;
  parent.add(disc);
  return disc;
}
