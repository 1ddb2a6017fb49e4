/*
 * Gives each whole-numbered grid corner a repeatable value made from a sine, and blends the four
 * corners around a point; `fractal` sums finer and fainter layers of that.
 */
import { lerp, smoothstep } from './scalars';

/** Smooth noise over the plane, fixed once its offset is drawn. */
export class ValueNoise {
  constructor(private readonly offset: number) {}

  /** In 0..1. */
  at(x: number, z: number): number {
    const column = Math.floor(x);
    const row = Math.floor(z);
    // The curve is level at both ends, so no crease shows along cell borders.
    const across = smoothstep(x - column);
    return lerp(
      lerp(this.lattice(column, row), this.lattice(column + 1, row), across),
      lerp(this.lattice(column, row + 1), this.lattice(column + 1, row + 1), across),
      smoothstep(z - row),
    );
  }

  /** Octaves of halving height and roughly doubling frequency. */
  fractal(x: number, z: number, octaves = 5): number {
    let sum = 0;
    let amplitude = 0.5;
    let frequency = 1;
    for (let octave = 0; octave < octaves; octave++) {
      sum += amplitude * this.at(x * frequency, z * frequency);
      frequency *= 2.03;
      amplitude *= 0.5;
    }
    // Five octaves weigh 0.5 + 0.25 + ... = 0.96875 together, so the sum stays below 1.
    return sum;
  }

  private lattice(column: number, row: number): number {
    const wave = Math.sin((column + this.offset) * 127.1 + (row + this.offset) * 311.7) * 43758.5453;
    // Floor keeps the fraction positive for a negative wave too: -3.2 gives 0.8.
    return wave - Math.floor(wave);
  }
}
