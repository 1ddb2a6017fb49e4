import { Data3DTexture, LinearFilter, LinearMipmapLinearFilter, RepeatWrapping } from 'three';
import { lcgRandom } from '../../../../math/random-streams';

/** Along each side of the block: cells, and texels in one cell. */
export const PATTERN_CELLS = 5;
const TEXELS = 12;
const SIDE = PATTERN_CELLS * TEXELS;
const NEIGHBOURS = 27;

let pattern: Data3DTexture | undefined;

/**
 * A block of packed cells that repeats on all sides, so that any cut through it has no seam and no pole. Red is the way
 * to the cell's wall, green the cell's own tone, blue the way to its nucleus, alpha the tones blurred into clouds.
 */
export function tissuePattern(): Data3DTexture {
  pattern ??= growTissue();
  return pattern;
}

function growTissue(): Data3DTexture {
  const random = lcgRandom(4129);
  const seeds = Array.from({ length: PATTERN_CELLS ** 3 }, () => [random(), random(), random(), random()] as const);
  const texels = new Uint8Array(4 * SIDE ** 3);
  const near = new Float32Array(4 * NEIGHBOURS);
  for (let cell = 0; cell < seeds.length; cell++) {
    const corner = digits(cell, PATTERN_CELLS);
    for (let neighbour = 0; neighbour < NEIGHBOURS; neighbour++) {
      const step = digits(neighbour, 3).map((digit) => digit - 1);
      const [i, j, k] = corner.map((at, axis) => (at + step[axis]! + PATTERN_CELLS) % PATTERN_CELLS);
      const seed = seeds[i! + PATTERN_CELLS * (j! + PATTERN_CELLS * k!)]!;
      near.set([...step.map((whole, axis) => whole + 0.12 + 0.76 * seed[axis]!), seed[3]], 4 * neighbour);
    }
    fillCell(texels, corner, near);
  }
  const texture = new Data3DTexture(texels, SIDE, SIDE, SIDE);
  texture.wrapS = texture.wrapT = texture.wrapR = RepeatWrapping;
  texture.magFilter = LinearFilter;
  texture.minFilter = LinearMipmapLinearFilter;
  texture.generateMipmaps = texture.needsUpdate = true;
  return texture;
}

function digits(index: number, base: number): [number, number, number] {
  return [index % base, Math.floor(index / base) % base, Math.floor(index / base ** 2)];
}

/** `near` holds place and tone of the nuclei round this cell of the lattice. */
function fillCell(texels: Uint8Array, [i, j, k]: [number, number, number], near: Float32Array): void {
  for (let texel = 0; texel < TEXELS ** 3; texel++) {
    const [x, y, z] = digits(texel, TEXELS);
    let first = 9;
    let second = 9;
    let tone = 0;
    let cloud = 0;
    let weights = 1e-9;
    for (let at = 0; at < near.length; at += 4) {
      const squared =
        (near[at]! - x / TEXELS) ** 2 + (near[at + 1]! - y / TEXELS) ** 2 + (near[at + 2]! - z / TEXELS) ** 2;
      const weight = Math.max(0, 1.3 - squared) ** 3;
      cloud += weight * near[at + 3]!;
      weights += weight;
      second = Math.min(second, Math.max(first, squared));
      if (squared < first) tone = near[at + 3]!;
      first = Math.min(first, squared);
    }
    const out = 4 * (i * TEXELS + x + SIDE * (j * TEXELS + y + SIDE * (k * TEXELS + z)));
    texels[out] = 255 * Math.min(1, Math.sqrt(second) - Math.sqrt(first));
    texels[out + 1] = 255 * tone;
    texels[out + 2] = 255 * Math.min(1, Math.sqrt(first));
    texels[out + 3] = (255 * cloud) / weights;
  }
}
