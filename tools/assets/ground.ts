import sharp from 'sharp';
import { lcgRandom } from '../../src/math/random-streams.ts';
import { clamp } from '../../src/math/scalars.ts';
import { LatticeNoise } from './lattice-noise.ts';

/** One repeat covers about 12 m of ground. */
const SIZE = 1024;

/**
 * The grain of the ground, grey and repeating on both axes. The ground is darkened and lightened round one half of
 * the light, so the middle of the picture must be there once the screen's curve is taken off.
 */
export function groundTexture(): Promise<Buffer> {
  const pixels = Buffer.alloc(SIZE * SIZE);
  const coarse = new LatticeNoise(lcgRandom(3), 8);
  const clods = new LatticeNoise(lcgRandom(5), 32);
  const strokes = new LatticeNoise(lcgRandom(7), 64);
  const fine = new LatticeNoise(lcgRandom(11), 128);
  for (let row = 0; row < SIZE; row++) {
    for (let column = 0; column < SIZE; column++) {
      const x = column / SIZE;
      const y = row / SIZE;
      const patch = coarse.at(x * 8, 0.3, y * 8);
      // Lumps with dark cracks between them, and short strokes of grass over both.
      const lump = 1 - Math.abs(clods.at(x * 32 + patch * 0.6, 0.7, y * 32)) * 2.4;
      const stroke = strokes.at(x * 128, 0.5, y * 64 + patch);
      const grit = fine.at(x * 128, 9.5, y * 128);
      const light = 0.5 + patch * 0.26 - (lump - 0.42) * 0.35 + stroke * 0.44 + grit * 0.57;
      pixels[row * SIZE + column] = Math.round(255 * clamp(light, 0, 1) ** (1 / 2.2));
    }
  }
  return sharp(pixels, { raw: { width: SIZE, height: SIZE, channels: 1 } })
    .toColourspace('srgb')
    .webp({ quality: 78 })
    .toBuffer();
}
