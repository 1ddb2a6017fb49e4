import { DataTexture } from 'three';
import { smoothBetween } from '../../../../math/scalars';
import { smoothed } from '../../../../models/kit/smooth-texture';

const SIZE = 64;

/**
 * A bright dot with a dark rim, which shows against the pale sky as well as against the night. With a hole, given as a
 * share of its width, it is a ring.
 */
export function paintMark(hole = 0): DataTexture {
  const pixels = new Uint8Array(4 * SIZE * SIZE);
  for (let index = 0; index < SIZE * SIZE; index++) {
    const fromMiddle =
      Math.hypot((index % SIZE) + 0.5 - SIZE / 2, Math.floor(index / SIZE) + 0.5 - SIZE / 2) / (SIZE / 2);
    const out = hole > 0 ? Math.abs(2 * fromMiddle - 1 - hole) / (1 - hole) : fromMiddle;
    pixels.fill(255 - 215 * smoothBetween(0.5, 0.75, out), 4 * index, 4 * index + 3);
    pixels[4 * index + 3] = 255 * (1 - smoothBetween(0.7, 1, out));
  }
  return smoothed(new DataTexture(pixels, SIZE, SIZE), 1);
}
