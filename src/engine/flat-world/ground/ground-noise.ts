import { lerp, smoothRamp } from '../../../math/scalars';

/** A value in 0..1 (both ends occur) for a whole-numbered place. */
export function latticeHash(seed: number, column: number, row: number): number {
  let word = seed ^ Math.imul(column, 374761393) ^ Math.imul(row, 668265263);
  word = Math.imul(word ^ (word >>> 13), 1274126177);
  return ((word ^ (word >>> 16)) >>> 0) / 4294967295;
}

/** Smooth noise in 0..1 that breaks the ground into patches; one patch is about one unit wide. */
export function groundNoise(seed: number, x: number, z: number): number {
  const column = Math.floor(x);
  const row = Math.floor(z);
  const across = smoothRamp(x - column);
  return lerp(
    lerp(latticeHash(seed, column, row), latticeHash(seed, column + 1, row), across),
    lerp(latticeHash(seed, column, row + 1), latticeHash(seed, column + 1, row + 1), across),
    smoothRamp(z - row),
  );
}
