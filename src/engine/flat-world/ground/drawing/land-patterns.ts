/*
 * Draws two square images that repeat without a seam, each on the first request, and hands out
 * that same texture from then on. The mottle sums four octaves of noise from coarse to fine
 * lattices; the crags come from the distances to one random point in each block. Fixed seeds feed
 * both, so the patterns depend on the order of the random draws as well as on the numbers here.
 */
import { DataTexture, RepeatWrapping } from 'three';
import { lcgRandom } from '../../../../math/random-streams';
import { lerp, smoothstep } from '../../../../math/scalars';
import { smoothed } from '../../../../models/kit/smooth-texture';

/**
 * A power of two, since neighbours are wrapped with the mask SIZE - 1: column -1 becomes 255, and
 * 256 becomes 0.
 */
const SIZE = 256;
/** Blocks along a side of the crags' image. */
const BLOCKS = 9;

let mottle: DataTexture | undefined;
let crags: DataTexture | undefined;

/** Two cloudy patterns round one half (blue and alpha), and the slope of the first (red and green). */
export function mottleTexture(): DataTexture {
  mottle ??= drawMottle();
  return mottle;
}

/** Broken rock: the tilt of each block (red and green), its tone (blue), and the way to the nearest crack (alpha). */
export function cragTexture(): DataTexture {
  crags ??= drawCrags();
  return crags;
}

function drawMottle(): DataTexture {
  const [first, second] = [clouds(11), clouds(23)];
  const at = (column: number, row: number): number => first[(row & (SIZE - 1)) * SIZE + (column & (SIZE - 1))]!;
  const bytes = new Uint8ClampedArray(SIZE * SIZE * 4);
  for (let row = 0; row < SIZE; row++) {
    for (let column = 0; column < SIZE; column++) {
      const texel = row * SIZE + column;
      // A difference of about 0.116 already fills the range, as 1100 × 0.116 is about 127.5. The
      // clamped array cuts off steeper slopes, which would otherwise wrap round to the opposite
      // tilt.
      bytes[4 * texel] = 127.5 + 1100 * (at(column - 1, row) - at(column + 1, row));
      bytes[4 * texel + 1] = 127.5 + 1100 * (at(column, row - 1) - at(column, row + 1));
      bytes[4 * texel + 2] = 127.5 + 255 * at(column, row);
      bytes[4 * texel + 3] = 127.5 + 255 * second[texel]!;
    }
  }
  return repeating(bytes);
}

/** About −0.5 to 0.5. Each octave's lattice is shifted or sheared, or their lines would add up to a grid. */
function clouds(seed: number): Float32Array {
  const random = lcgRandom(seed);
  const values = new Float32Array(SIZE * SIZE);
  const eased = new Float32Array(SIZE);
  const cellOf = new Uint8Array(SIZE);
  for (const [cells, height, shear] of [
    [5, 0.5, 0],
    [9, 0.36, 1],
    [21, 0.2, -1],
    [47, 0.1, 0],
  ] as const) {
    const lattice = Float32Array.from({ length: cells * cells }, () => height * (random() - 0.5));
    const shift = random();
    for (let texel = 0; texel < SIZE; texel++) {
      const place = (texel * cells) / SIZE + shift;
      cellOf[texel] = Math.floor(place) % cells;
      eased[texel] = smoothstep(place % 1);
    }
    for (let row = 0; row < SIZE; row++) {
      const north = cellOf[row]! * cells;
      // The last row of the lattice leads back to the first, as the last column does below, so
      // opposite edges of the image meet.
      const south = (north + cells) % lattice.length;
      for (let column = 0; column < SIZE; column++) {
        // Over the full height, a shear of one texel a row adds up to 256, which the mask turns
        // into nothing; a fractional shear would leave a seam.
        const along = (column + shear * row) & (SIZE - 1);
        const west = cellOf[along]!;
        const east = (west + 1) % cells;
        const upper = lerp(lattice[north + west]!, lattice[north + east]!, eased[along]!);
        const lower = lerp(lattice[south + west]!, lattice[south + east]!, eased[along]!);
        values[row * SIZE + column] = values[row * SIZE + column]! + lerp(upper, lower, eased[row]!);
      }
    }
  }
  return values;
}

function drawCrags(): DataTexture {
  const random = lcgRandom(41);
  const blocks = Array.from({ length: BLOCKS * BLOCKS }, () => ({
    x: random(),
    y: random(),
    look: [255 * random(), 255 * random(), 255 * random()],
  }));
  const bytes = new Uint8ClampedArray(SIZE * SIZE * 4);
  for (let texel = 0; texel < SIZE * SIZE; texel++) {
    const x = ((texel % SIZE) * BLOCKS) / SIZE;
    const y = (Math.floor(texel / SIZE) * BLOCKS) / SIZE;
    let nearest = 9;
    let next = 9;
    let look: number[] = [];
    for (let row = Math.floor(y) - 1; row <= y + 1; row++) {
      for (let column = Math.floor(x) - 1; column <= x + 1; column++) {
        const block = blocks[((row + BLOCKS) % BLOCKS) * BLOCKS + ((column + BLOCKS) % BLOCKS)] as (typeof blocks)[0];
        const away = (column + block.x - x) ** 2 + (row + block.y - y) ** 2;
        // The old nearest moves up to second when a closer point turns up. With nearest 0.25, next
        // 1 and away 0.09, next becomes 0.25 before nearest becomes 0.09, so this must come first.
        next = Math.min(next, Math.max(nearest, away));
        if (away >= nearest) continue;
        nearest = away;
        look = block.look;
      }
    }
    bytes.set(look, 4 * texel);
    // The distances are kept squared until here. For 0.25 and 0.09 this gives 510 × (0.5 - 0.3) =
    // 102; it is 0 on a crack and full from half a block's difference.
    bytes[4 * texel + 3] = 510 * (Math.sqrt(next) - Math.sqrt(nearest));
  }
  return repeating(bytes);
}

function repeating(bytes: Uint8ClampedArray): DataTexture {
  const texture = new DataTexture(new Uint8Array(bytes.buffer), SIZE, SIZE);
  texture.wrapS = texture.wrapT = RepeatWrapping;
  return smoothed(texture);
}
