import { BufferAttribute } from 'three';

// For meshes of very many vertices: a normal takes 4 bytes and a colour 8, in place of 12 each. Both have a fourth
// number, because drivers repack every attribute whose size is no multiple of four bytes.

const NORMAL_UNIT = 127;
/** Bytes would show as bands: the colours are linear. */
const COLOUR_UNIT = 65535;

export const packedNormals = (vertices: number): BufferAttribute =>
  new BufferAttribute(new Int8Array(4 * vertices), 4, true);

export const packedColours = (vertices: number): BufferAttribute =>
  new BufferAttribute(new Uint16Array(4 * vertices), 4, true);

export function packNormal({ array }: BufferAttribute, vertex: number, x: number, y: number, z: number): void {
  array[4 * vertex] = Math.round(NORMAL_UNIT * x);
  array[4 * vertex + 1] = Math.round(NORMAL_UNIT * y);
  array[4 * vertex + 2] = Math.round(NORMAL_UNIT * z);
}

/** Opaque, and no brighter than white. */
export function packColour({ array }: BufferAttribute, vertex: number, red: number, green: number, blue: number): void {
  array[4 * vertex] = Math.round(COLOUR_UNIT * Math.min(1, red));
  array[4 * vertex + 1] = Math.round(COLOUR_UNIT * Math.min(1, green));
  array[4 * vertex + 2] = Math.round(COLOUR_UNIT * Math.min(1, blue));
  array[4 * vertex + 3] = COLOUR_UNIT;
}
