import { BufferAttribute, type BufferGeometry, MeshStandardMaterial } from 'three';
import type { ConvexData } from '../../../contracts/physics-host';
import { type ConvexForm, convexToGeometry } from '../../model/structure-geometry';

const golden = (1 + Math.sqrt(5)) / 2;
/** Of the solid's radius; the radius itself is 0.5. */
const long = (0.5 * golden) / Math.hypot(1, golden);
const short = 0.5 / Math.hypot(1, golden);

const shape: ConvexData = {
  vertices: [
    [-short, long, 0],
    [short, long, 0],
    [-short, -long, 0],
    [short, -long, 0],
    [0, -short, long],
    [0, short, long],
    [0, -short, -long],
    [0, short, -long],
    [long, 0, -short],
    [long, 0, short],
    [-long, 0, -short],
    [-long, 0, short],
  ],
  // biome-ignore format: five triangles to a line read better than one number
  faces: [
    [0, 11, 5], [0, 5, 1], [0, 1, 7], [0, 7, 10], [0, 10, 11],
    [1, 5, 9], [5, 11, 4], [11, 10, 2], [10, 7, 6], [7, 1, 8],
    [3, 9, 4], [3, 4, 2], [3, 2, 6], [3, 6, 8], [3, 8, 9],
    [4, 9, 5], [2, 4, 11], [6, 2, 10], [8, 6, 7], [9, 8, 1],
  ],
};

/** Faces that look down are darker and bluer: pale ice in full sun would show no shape at all. */
function shadedIce(): BufferGeometry {
  const geometry = convexToGeometry(shape);
  const normals = geometry.getAttribute('normal');
  const colours = new Float32Array(normals.count * 3);
  for (let corner = 0; corner < normals.count; corner++) {
    const light = 0.62 + 0.24 * normals.getY(corner) + 0.12 * normals.getX(corner);
    colours.set([light ** 2, light ** 1.2, light ** 0.7], corner * 3);
  }
  return geometry.setAttribute('color', new BufferAttribute(colours, 3));
}

/** A block of ice: twenty faces, and rounds meet just these. */
export const ICE_BLOCK: Omit<ConvexForm, 'inside'> = { geometry: shadedIce(), shape };

const ice = (colour: number): MeshStandardMaterial =>
  new MeshStandardMaterial({
    color: colour,
    roughness: 0.24,
    metalness: 0.035,
    envMapIntensity: 0.9,
    flatShading: true,
    vertexColors: true,
  });

/** Light core, pale and deep blocks; shared by all icebergs. */
export const ICE = { core: ice(0xb5edf1), pale: ice(0xc9f4f5), deep: ice(0x87c3d5) } as const;
