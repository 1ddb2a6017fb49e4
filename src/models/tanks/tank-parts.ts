import { BufferAttribute, InstancedMesh, Mesh, MeshBasicMaterial, type Object3D, RingGeometry } from 'three';
import type { TankClass } from '../../catalogues/tank-classes';
import { meshesUnder } from '../kit/meshes-under';

/** What can be hit and break off: plain meshes, without decals, details and shadows. */
export function fragmentMeshes(root: Object3D): Mesh[] {
  return meshesUnder(root).filter((mesh) => !(mesh instanceof InstancedMesh || mesh.userData.visualOnly));
}

const RADIUS = 3.7; // m

/** Shared by all tanks, whose discs then follow each other without a change of material; never disposed. */
const DISC = discGeometry();
const DISC_MATERIAL = new MeshBasicMaterial({
  color: 0x10130d,
  opacity: 0.24,
  vertexColors: true,
  transparent: true,
  depthWrite: false,
});

/** The soft dark disc that ties a tank to the ground, also where no shadow falls. */
export function addContactDisc(parent: Object3D, tank: TankClass): Mesh {
  const disc = new Mesh(DISC, DISC_MATERIAL);
  disc.position.y = 0.07;
  disc.scale.set(tank.width, 1, 1.55 * tank.length);
  disc.userData.visualOnly = true;
  parent.add(disc);
  return disc;
}

function discGeometry(): RingGeometry {
  const geometry = new RingGeometry(0, RADIUS, 24, 2).rotateX(-Math.PI / 2);
  const places = geometry.getAttribute('position');
  // Full under the hull and gone at the rim: a hard edge would cut the tank loose from the ground.
  const shade = new Float32Array(4 * places.count).fill(1);
  for (let vertex = 0; vertex < places.count; vertex++) {
    if (Math.hypot(places.getX(vertex), places.getZ(vertex)) > 0.9 * RADIUS) shade[4 * vertex + 3] = 0;
  }
  geometry.setAttribute('color', new BufferAttribute(shade, 4));
  return geometry;
}
