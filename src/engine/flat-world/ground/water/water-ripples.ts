import { DataTexture, RepeatWrapping, RGFormat, UnsignedByteType } from 'three';
import { lcgRandom } from '../../../../math/random-streams';
import { smoothed } from '../../../../models/kit/smooth-texture';

/** A power of two. */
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
    const steepness = 1 / Math.sqrt(Math.hypot(across, along) || 1);
    const phase = 2 * Math.PI * random();
    const tilt = steepness / Math.hypot(across || 1, along);
    const tilts = Float64Array.from(
      { length: SIZE },
      (_, step) => tilt * Math.cos((2 * Math.PI * step) / SIZE + phase),
    );
    return { across: across || 1, along, tilts };
  });
  const slopes = new Float32Array(SIZE * SIZE * 2);
  let steepest = 0;
  for (let row = 0; row < SIZE; row++) {
    for (let column = 0; column < SIZE; column++) {
      const texel = (row * SIZE + column) * 2;
      let acrossSlope = 0;
      let alongSlope = 0;
      for (const { across, along, tilts } of waves) {
        // A texel to the side is a whole number of the wave's own steps.
        const tilt = tilts[(across * column + along * row) & (SIZE - 1)]!;
        acrossSlope += tilt * across;
        alongSlope += tilt * along;
      }
      slopes[texel] = acrossSlope;
      slopes[texel + 1] = alongSlope;
      steepest = Math.max(steepest, Math.abs(slopes[texel]!), Math.abs(slopes[texel + 1]!));
    }
  }
  const bytes = Uint8Array.from(slopes, (slope) => Math.round(127.5 + (127.5 * slope) / steepest));
  const texture = new DataTexture(bytes, SIZE, SIZE, RGFormat, UnsignedByteType);
  texture.wrapS = texture.wrapT = RepeatWrapping;
  return smoothed(texture, 8);
}
