/*
 * Computes the natural height at a place by adding three layers of noise, from broad and high to
 * fine and low, and a rim that rises toward the map's edges. Separate mountains are then merged
 * in, and the sea has the last word on the finished height.
 */
import type { WorldProfile } from '../../../catalogues/maps';
import { type TsarMountain, tsarMountainHeight } from '../../../catalogues/tsar-mountain';
import type { ValueNoise } from '../../../math/noise';
import { smoothRamp } from '../../../math/scalars';
import type { WaterFeatures } from './water/water-features';

/** The wide map's second hill. */
const WESTERN_HILL = { x: -380, z: -200, radius: 105, height: 85 };

/** The land as nature left it: hills, the rim of mountains and the sea, without a river or a railway. */
export class LandShape {
  private readonly half: number;
  private readonly halfZ: number;
  private readonly hasWesternHill: boolean;

  constructor(
    profile: Readonly<WorldProfile>,
    private readonly noise: ValueNoise,
    private readonly water: Pick<WaterFeatures, 'seaHeight'>,
    private readonly mountain?: TsarMountain,
  ) {
    this.half = profile.width / 2;
    this.halfZ = profile.depth / 2;
    this.hasWesternHill = profile.id === 'wide';
  }

  height(x: number, z: number): number {
    const { noise } = this;
    let height = noise.fractal(0.0055 * x + 11.3, 0.0055 * z - 4.7) * 72 - 22;
    height += noise.fractal(0.021 * x - 3.1, 0.021 * z + 8.8) * 11 - 5.5;
    height += noise.fractal(0.075 * x, 0.075 * z, 3) * 0.8;
    // The larger of both axes makes the rim follow the rectangle: 0 in the middle, 1 at an edge.
    const outward = Math.max(Math.abs(x) / this.half, Math.abs(z) / this.halfZ);
    height += smoothRamp((outward - 0.6) / 0.4) * 60;
    // Taking the maximum lets the mountain stand over the hills without being lifted by them.
    height = Math.max(height, tsarMountainHeight(this.mountain, x, z));
    if (this.hasWesternHill) {
      const away = Math.hypot(x - WESTERN_HILL.x, z - WESTERN_HILL.z) / WESTERN_HILL.radius;
      // Halfway out the hill is about 48 high. Beyond the radius the square would rise again,
      // hence the check.
      if (away < 1) height = Math.max(height, WESTERN_HILL.height * (1 - away * away) ** 2);
    }
    return this.water.seaHeight(x, z, height);
  }
}
