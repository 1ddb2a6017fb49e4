import { smoothBetween } from '../../../../math/scalars';
import type { LandMap, MappedLand } from '../../ground/drawing/land-map';

/** Only a volcano's flanks have less green in their colour. */
const BASALT = 0.06;

/** Reads the land's pictures at the grid point next to a place, so that what grows there suits the ground as it is drawn. */
export class LandSoil {
  /** Shares, 0 to 1. */
  green = 0;
  snow = 0;
  rock = 0;
  desert = 0;
  /** 1 on the brow of a hill. */
  crest = 0;
  /** The upward share of the ground's normal. */
  level = 1;
  /** Neither road, crater nor basalt. */
  isUntouched = true;

  constructor(
    private readonly grid: MappedLand,
    private readonly land: LandMap,
  ) {}

  /** False beyond the map. */
  moveTo(x: number, z: number): boolean {
    const { half, halfZ, cell, segments } = this.grid;
    if (!(Math.abs(x) < half && Math.abs(z) < halfZ)) return false;
    const { paints, covers, forms } = this.land;
    const at = 4 * (Math.round((z + halfZ) / cell) * (segments + 1) + Math.round((x + half) / cell));
    const [red, green, blue] = [paints[at]! ** 2, paints[at + 1]! ** 2, paints[at + 2]! ** 2];
    this.snow = smoothBetween(0.3, 0.6, covers[at]! / 255);
    this.green = smoothBetween(0.12, 0.3, (2 * green - red - blue) / Math.max(1, green)) * (1 - this.snow);
    this.rock = covers[at + 2]! / 255;
    this.desert = smoothBetween(1.15, 1.35, red / Math.max(1, green)) * (1 - smoothBetween(0, 0.1, covers[at]! / 255));
    this.crest = smoothBetween(0.75, 1, forms[at + 3]! / 255);
    this.level = Math.sqrt(Math.max(0, 1 - (forms[at]! / 127.5 - 1) ** 2 - (forms[at + 1]! / 127.5 - 1) ** 2));
    this.isUntouched = paints[at + 3]! < 40 && covers[at + 3]! < 50 && green > BASALT * 255 ** 2;
    return true;
  }
}
