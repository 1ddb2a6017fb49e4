/*
 * Grows a tile of packed cells as a texture, once, and hands the same texture to every caller. A
 * first pass finds the distance to the walls and a height for each texel, and a second turns the
 * heights into slopes. Both passes wrap round the edges, so the tile repeats without a seam.
 */
import { DataTexture, RepeatWrapping } from 'three';
import { lcgRandom } from '../../../../math/random-streams';
import { clamp } from '../../../../math/scalars';
import { smoothed } from '../../../../models/kit/smooth-texture';

/** Along each side of the tile: cells, and texels in one cell. */
export const PATTERN_CELLS = 12;
const TEXELS = 32;
const SIDE = PATTERN_CELLS * TEXELS;
/** A lower number gives rounder cells with wider gaps at their corners. */
const SHARPNESS = 11;

/**
 * Shared by all callers, so a change to its settings shows everywhere.
 */
let pattern: DataTexture | undefined;

/** Packed cushions that repeat. Red is the way to the cell's wall, green its own tone, blue and alpha its slope. */
export function tissuePattern(): DataTexture {
  pattern ??= growTissue();
  return pattern;
}

function growTissue(): DataTexture {
  const random = lcgRandom(4129);
  const seeds = Array.from({ length: PATTERN_CELLS ** 2 }, () => [random(), random(), random()] as const);
  const texels = new Uint8Array(4 * SIDE ** 2);
  const heights = new Float32Array(SIDE ** 2);
  const away = new Float32Array(9);
  for (let texel = 0; texel < heights.length; texel++) {
    const x = (texel % SIDE) / TEXELS;
    const y = Math.floor(texel / SIDE) / TEXELS;
    // Beyond any distance within the nine cells, which stays under 2.7.
    let nearest = 9;
    for (let neighbour = 0; neighbour < 9; neighbour++) {
      const column = Math.floor(x) + (neighbour % 3) - 1;
      const row = Math.floor(y) + Math.floor(neighbour / 3) - 1;
      // The seed is wrapped but the column and row are not, so distances stay true across the
      // edge.
      const seed = seeds[wrapped(column, row, PATTERN_CELLS)]!;
      away[neighbour] = Math.sqrt((column + 0.1 + 0.8 * seed[0] - x) ** 2 + (row + 0.1 + 0.8 * seed[1] - y) ** 2);
      if (away[neighbour]! >= nearest) continue;
      nearest = away[neighbour]!;
      texels[4 * texel + 1] = 255 * seed[2];
    }
    // Starts at -1 to cancel the nearest seed's own term, `exp(0)`. With one rival 0.1 farther
    // off, crowding is about 0.33 and `toWall` about 0.1. Several close rivals push it to 0
    // sooner, which widens the corners.
    let crowding = -1;
    for (let neighbour = 0; neighbour < 9; neighbour++) crowding += Math.exp(SHARPNESS * (nearest - away[neighbour]!));
    const toWall = clamp(-Math.log(crowding + 1e-5) / SHARPNESS, 0, 1);
    texels[4 * texel] = 255 * toWall;
    // Steep at the wall and flat on top: 0.1 gives 0.34, 0.5 gives 0.94.
    heights[texel] = 1 - (1 - toWall) ** 4;
  }
  // Needs a pass of its own, as a slope reads heights on both sides.
  for (let texel = 0; texel < heights.length; texel++) {
    const x = texel % SIDE;
    const y = Math.floor(texel / SIDE);
    texels[4 * texel + 2] = slope(heights[wrapped(x + 1, y, SIDE)]! - heights[wrapped(x - 1, y, SIDE)]!);
    texels[4 * texel + 3] = slope(heights[wrapped(x, y + 1, SIDE)]! - heights[wrapped(x, y - 1, SIDE)]!);
  }
  const texture = new DataTexture(texels, SIDE, SIDE);
  texture.wrapS = texture.wrapT = RepeatWrapping;
  return smoothed(texture);
}

const wrapped = (x: number, y: number, side: number): number => ((x + side) % side) + side * ((y + side) % side);
/**
 * Level is 128; a rise of 0.1 gives 160, and about 0.4 either way reaches the limit.
 */
const slope = (rise: number): number => clamp(128 + 320 * rise, 0, 255);
