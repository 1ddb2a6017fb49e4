import {
  AdditiveBlending,
  type BufferAttribute,
  Color,
  CustomBlending,
  type InstancedBufferGeometry,
  type InterleavedBufferAttribute,
  type Mesh,
  type MeshBasicMaterial,
  type Object3D,
  type ShaderMaterial,
  Vector3,
} from 'three';
import { numbersOnCard } from './drawn-things';

/** One of the squares that smoke, dust, fire and sparks are drawn with. */
export interface Puff {
  readonly place: Vector3;
  /** m */
  readonly radius: number;
  readonly colour: Color;
  readonly opacity: number;
  /** From 0, smoke, to 1, fire or sparks. */
  readonly heat: number;
  /** By so much it reaches farther to both sides, m in world axes. */
  readonly streak?: Vector3;
  /** Of a billow: how high it lies over the ground in which it ends, m. */
  readonly height?: number;
}

type Row = [number, number, number, number];

function numbersOf(attribute: InterleavedBufferAttribute): (row: number) => Row {
  const { data, offset } = attribute;
  const numbers = numbersOnCard(data as never);
  return (row) => [0, 1, 2, 3].map((part) => numbers[row * data.stride + offset + part]!) as Row;
}

/** m */
const SPECK = 0.15;

/** Spores, flakes and foam have one colour, and their places in the frame of their own mesh. */
function specksOf({ geometry, material, matrixWorld }: Mesh<InstancedBufferGeometry, MeshBasicMaterial>): Puff[] {
  const places = numbersOnCard(geometry.getAttribute('place') as BufferAttribute);
  const { color: colour, opacity, blending } = material;
  const look = { colour, opacity, radius: SPECK, heat: Number(blending === AdditiveBlending) };
  return Array.from({ length: places.length / 3 }, (_, speck) => {
    return { ...look, place: new Vector3().fromArray(places, 3 * speck).applyMatrix4(matrixWorld) };
  });
}

/** None for a mesh that is no cloud. Sizes mean other things to each of the clouds' three shaders. */
export function puffsOf(node: Object3D): Puff[] {
  const { geometry, material } = node as Mesh<InstancedBufferGeometry, ShaderMaterial>;
  if (geometry?.attributes.place) return specksOf(node as never);
  const { ball, spot, paint, streak, state, above, mode } = (geometry?.attributes ?? {}) as unknown as Record<
    string,
    InterleavedBufferAttribute | undefined
  >;
  const balls = ball ?? spot;
  if (!balls) return [];
  const [places, paints] = [numbersOf(balls), numbersOf(paint!)];
  const [ways, states, ups, modes] = [streak, state, above, mode].map((part) => part && numbersOf(part));
  return Array.from({ length: geometry.instanceCount }, (_, row) => {
    const [x, y, z, size] = places(row);
    const [red, green, blue, opacity] = paints(row);
    const puff = { place: new Vector3(x, y, z), colour: new Color(red, green, blue), opacity };
    if (spot) return { ...puff, radius: 0.36 * size, heat: Number(material.blending === CustomBlending) };
    const [wayX, wayY, wayZ] = ways!(row);
    const way = new Vector3(wayX, wayY, wayZ);
    if (modes) return { ...puff, radius: size / 2, streak: way.divideScalar(2), heat: modes(row)[0] };
    const [, heat, , floor] = states!(row);
    const [upX, upY, upZ] = ups!(row);
    const height = x * upX + y * upY + z * upZ - floor;
    return { ...puff, radius: size, streak: way.multiplyScalar(size), heat, height };
  });
}
