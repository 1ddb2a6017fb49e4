import { BufferAttribute, BufferGeometry, Mesh, Vector3 } from 'three';
import { type ConvexForm, convexToGeometry } from '../../model/structure-geometry';
import { icosahedron } from '../kit/icosahedron';
import { IceMaterial } from './ice-material';

const shape = icosahedron(0.5);

/** Shares of a corner's way to the middle by which it may be broken off, for each time that the faces are divided. */
const CHIPS = [0.13, 0.05, 0.025];

/** Divides each face in four and breaks the corners: the block stays within its twenty faces. */
function chipped(block: BufferGeometry): BufferGeometry {
  let corners = cornersOf(block);
  CHIPS.forEach((depth, level) => {
    if (level > 0) corners = divided(corners);
    const seed = 3 * level;
    corners = corners.map((corner) => {
      const luck = 0.5 + 0.5 * Math.sin(31 * corner.x + 47 * corner.y + 71 * corner.z + seed);
      return corner.clone().multiplyScalar(1 - depth * luck);
    });
  });
  const geometry = new BufferGeometry().setFromPoints(corners);
  geometry.computeVertexNormals();
  return geometry;
}

function cornersOf(geometry: BufferGeometry): Vector3[] {
  const places = geometry.getAttribute('position');
  return Array.from({ length: places.count }, (_, index) => new Vector3().fromBufferAttribute(places, index));
}

function divided(corners: readonly Vector3[]): Vector3[] {
  const smaller: Vector3[] = [];
  for (let index = 0; index < corners.length; index += 3) {
    const [a, b, c] = corners.slice(index, index + 3) as [Vector3, Vector3, Vector3];
    const [ab, bc, ca] = [middle(a, b), middle(b, c), middle(c, a)];
    smaller.push(a, ab, ca, ab, b, bc, ca, bc, c, ab, bc, ca);
  }
  return smaller;
}

const middle = (a: Vector3, b: Vector3): Vector3 => a.clone().add(b).divideScalar(2);

/** Faces that look down are darker and bluer: pale ice in full sun would show no shape at all. */
function shadedIce(): BufferGeometry {
  const geometry = chipped(convexToGeometry(shape));
  const normals = geometry.getAttribute('normal');
  const colours = new Float32Array(normals.count * 3);
  for (let corner = 0; corner < normals.count; corner++) {
    const light = 0.62 + 0.24 * normals.getY(corner) + 0.12 * normals.getX(corner);
    colours.set([light ** 2, light ** 1.2, light ** 0.7], corner * 3);
  }
  return geometry.setAttribute('color', new BufferAttribute(colours, 3));
}

/** A block of ice. Rounds meet its twenty faces; what is drawn is chipped. */
export const ICE_BLOCK: Omit<ConvexForm, 'inside'> = { geometry: shadedIce(), shape };

/** Light core, pale and deep blocks; shared by all icebergs. */
export const ICE = {
  core: new IceMaterial(0xb5edf1, 1),
  pale: new IceMaterial(0xc9f4f5, 0.7),
  deep: new IceMaterial(0x87c3d5, 0.5),
} as const;

/** For the warm-up of its shader: the blocks stand in batches until they break off. */
export const looseIce = (): Mesh => new Mesh(ICE_BLOCK.geometry, ICE.core);
