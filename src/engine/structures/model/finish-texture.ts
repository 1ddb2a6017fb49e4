import { DataTexture, RepeatWrapping } from 'three';
import { lcgRandom } from '../../../math/random-streams';
import { smoothed } from '../../../models/kit/smooth-texture';

const SIDE = 256;
const BRICK = { length: 32, height: 16 }; // px
const TILE = { width: 32, length: 32 };
const PLATE = { width: 128, height: 64 };

const random = lcgRandom(11);
/** Chances between −1 and 1, one for each brick, tile, plate or streak. */
const chances = Float32Array.from({ length: SIDE }, () => random() + random() - 1);
const chance = (index: number): number => chances[index % SIDE]!;

/** Brickwork in red, roof tiles in green, weathered plates in blue; a half leaves a part's colour as it is. */
export const FINISH_TEXTURE = paintFinishes();

function paintFinishes(): DataTexture {
  const pixels = new Uint8Array(4 * SIDE * SIDE);
  for (let v = 0, at = 0; v < SIDE; v++) {
    for (let u = 0; u < SIDE; u++, at += 4) {
      pixels[at] = 127.5 * brickwork(u, v);
      pixels[at + 1] = 127.5 * roofTiles(u, v);
      pixels[at + 2] = 127.5 * plates(u, v);
    }
  }
  const texture = new DataTexture(pixels, SIDE, SIDE);
  texture.wrapS = texture.wrapT = RepeatWrapping;
  return smoothed(texture);
}

function brickwork(u: number, v: number): number {
  const course = Math.floor(v / BRICK.height);
  const along = (u + ((course % 2) * BRICK.length) / 2) % SIDE;
  const up = v % BRICK.height;
  if (up === 0 || along % BRICK.length === 0) return 0.8;
  return (up === BRICK.height - 1 ? 1.1 : 1.02) + 0.075 * chance(8 * course + Math.floor(along / BRICK.length));
}

/** `v` runs down the slope: each tile lies in the shade of the one above and ends in a light lip. */
function roofTiles(u: number, v: number): number {
  const down = (v % TILE.length) / TILE.length;
  const roll = Math.sin((Math.PI * ((u % TILE.width) + 0.5)) / TILE.width);
  const shade = down < 0.16 ? 0.62 : 0.92 + 0.36 * down;
  return (
    shade * (0.82 + 0.36 * roll) * (1 + 0.14 * chance(8 * Math.floor(v / TILE.length) + Math.floor(u / TILE.width)))
  );
}

/** Cast concrete or welded steel: seams, bolts, and rain streaks that run down from each seam. */
function plates(u: number, v: number): number {
  const row = Math.floor(v / PLATE.height);
  const along = u % PLATE.width;
  const up = v % PLATE.height;
  if (along === 0 || up === 0) return 0.68;
  if (along === 1 || up === PLATE.height - 1) return 1.16;
  if ((along + 16) % 32 < 2 && (up + 8) % 48 >= 16 && (up + 8) % 48 < 18) return 0.72;
  const column = u + 53 * row;
  const streak = Math.max(0, chance(column >> 2) + chance(90 + (column >> 3)) + chance(170 + (column >> 4)));
  const tone = 1.05 + 0.1 * chance(7 * row + Math.floor(u / PLATE.width));
  return tone - 0.1 * streak * (up / PLATE.height) ** 2;
}
