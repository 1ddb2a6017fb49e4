import { clamp, lerp, smoothRamp } from '../../../../math/scalars';

/** The classic map's railway runs along z at this x, m. */
export const RAIL_X = -92;
/** Metres of climb per metre. */
const STEEPEST = 0.12;
/** The land is averaged this far to either side, m. */
const SMOOTHING = 18;
/** Both ends leave the map at this height, m. */
const END_HEIGHT = 10;

/** The deck heights of the classic map's railway, metre by metre from north to south. */
export class StraightRail {
  readonly profile: Float32Array;

  constructor(
    private readonly halfZ: number,
    landHeight: (x: number, z: number) => number,
  ) {
    // One reading per metre, and far enough beyond both ends for the averages.
    const land = Float64Array.from({ length: 2 * (halfZ + SMOOTHING) + 1 }, (_, metre) =>
      landHeight(RAIL_X, metre - halfZ - SMOOTHING),
    );
    this.profile = new Float32Array(2 * halfZ + 1);
    let last = END_HEIGHT;
    for (let metre = 0; metre < this.profile.length; metre++) {
      const fromMiddle = Math.abs(metre - halfZ);
      let sum = 0;
      for (let offset = 0; offset <= 2 * SMOOTHING; offset += SMOOTHING / 2) sum += land[metre + offset]!;
      const eased = smoothRamp((fromMiddle - (halfZ - 65)) / 45);
      // The envelope lets the deck come down to its end height in time.
      const room = STEEPEST * (halfZ - fromMiddle);
      const wanted = clamp(lerp(clamp(sum / 5, 4, 24), END_HEIGHT, eased), END_HEIGHT - room, END_HEIGHT + room);
      last = metre === 0 ? END_HEIGHT : clamp(wanted, last - STEEPEST, last + STEEPEST);
      this.profile[metre] = last;
    }
  }

  height(z: number): number {
    const along = clamp(z + this.halfZ, 0, 2 * this.halfZ);
    const metre = Math.min(2 * this.halfZ - 1, Math.floor(along));
    return lerp(this.profile[metre]!, this.profile[metre + 1]!, along - metre);
  }
}
