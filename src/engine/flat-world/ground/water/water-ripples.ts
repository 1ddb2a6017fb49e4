import { DataTexture, RepeatWrapping, RGFormat, UnsignedByteType } from 'three';
import { lcgRandom } from '../../../../math/random-streams';
import { smoothed } from '../../../../models/kit/smooth-texture';

const SIZE = 128;
const WAVES = 36;

/**
 * The slopes of a patch of small waves that repeats without a seam: many sines whose lengths divide the patch. As a
 * texture the far ones melt away by themselves instead of flickering.
 */
export function createRippleTexture(): DataTexture {
  const random = lcgRandom(7);
  const waves = Array.from({ length: WAVES }, () => {
    // Whole numbers of waves fit the patch; the wind sends most of them one way.
    const across = Math.round(random() * 9 - 3);
    const along = Math.round(random() * 9 - 2);
    const count = Math.hypot(across, along) || 1;
    return { across: across || 1, along, phase: 2 * Math.PI * random(), steepness: 1 / Math.sqrt(count) };
  });
  const slopes = new Float32Array(SIZE * SIZE * 2);
  let steepest = 0;
  for (let row = 0; row < SIZE; row++) {
    for (let column = 0; column < SIZE; column++) {
      const texel = (row * SIZE + column) * 2;
      for (const { across, along, phase, steepness } of waves) {
        const wave = Math.cos((2 * Math.PI * (across * column + along * row)) / SIZE + phase) * steepness;
        const length = Math.hypot(across, along);
        slopes[texel] = slopes[texel]! + (wave * across) / length;
        slopes[texel + 1] = slopes[texel + 1]! + (wave * along) / length;
      }
      steepest = Math.max(steepest, Math.abs(slopes[texel]!), Math.abs(slopes[texel + 1]!));
    }
  }
  const bytes = Uint8Array.from(slopes, (slope) => Math.round(127.5 + (127.5 * slope) / steepest));
  const texture = new DataTexture(bytes, SIZE, SIZE, RGFormat, UnsignedByteType);
  texture.wrapS = texture.wrapT = RepeatWrapping;
  return smoothed(texture, 8);
}
