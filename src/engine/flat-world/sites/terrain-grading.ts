import { CROSSING_PAD } from '../../../catalogues/landmark-sites';
import { lerp, smoothRamp } from '../../../math/scalars';
import type { FlatTerrain, Placement } from '../../contracts/flat-terrain';

/** Nearer to the rails nothing is levelled, m. */
const RAIL_GUARD = 22;
/** A crossing's pad leaves lower ground alone, m. */
const LOWEST_PAD = 1.5;

interface GradingOptions {
  /** Width of the blend into the landscape, m. */
  feather?: number;
  /** Off when the caller refreshes a larger area itself. */
  refresh?: boolean;
  /** Levels the ground beside the rails too. */
  overRail?: boolean;
  /** Shapes the levelled ground as the road of a rail crossing; the unit vector along that road. */
  pad?: { nx: number; nz: number };
}

/** Levels the ground round a place towards a height. What it makes is the ground that craters are measured from. */
export function gradeTerrain(
  terrain: FlatTerrain,
  placement: Pick<Placement, 'isFreeSpot'>,
  x: number,
  z: number,
  level: number,
  radius: number,
  { feather = 12, refresh = true, overRail = false, pad }: GradingOptions = {},
): void {
  const outer = radius + feather;
  const range = terrain.reshape(x, z, outer, (pointX, pointZ, height) => {
    const distance = Math.hypot(pointX - x, pointZ - z);
    if (distance > outer) return undefined;
    const weight = pad ? padWeight(pointX - x, pointZ - z, pad) : smoothRamp((outer - distance) / feather);
    if (weight <= 0 || (!overRail && terrain.railDistance(pointX, pointZ) < RAIL_GUARD)) return undefined;
    if (pad && (height < LOWEST_PAD || !placement.isFreeSpot(pointX, pointZ, 2))) return undefined;
    return lerp(height, level, weight);
  });
  if (refresh) terrain.refresh(...range);
}

function padWeight(dx: number, dz: number, { nx, nz }: { nx: number; nz: number }): number {
  const { length, width, feather } = CROSSING_PAD;
  const along = Math.abs(dx * nx + dz * nz);
  const across = Math.abs(dz * nx - dx * nz);
  return smoothRamp((length + feather - along) / feather) * smoothRamp((width + feather - across) / feather);
}
