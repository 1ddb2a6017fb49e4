import { Vector3 } from 'three';
import { smoothBetween } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';
import { ALPINE, Cap, DESERT } from './biomes';

const RIDGE = new Cap(ALPINE.axis, 0.88, 0.66);
const ACROSS_RIDGE = new Vector3().crossVectors(ALPINE.axis, new Vector3(0, 0, 1)).normalize();
const ALONG_RIDGE = new Vector3().crossVectors(ACROSS_RIDGE, ALPINE.axis).normalize();
const BASIN = new Vector3(0.05, -0.43, 0.9).normalize();
const BASIN_RIM = Math.cos(0.36);

/** The dry land of a lightweight planet, before water and route are cut into it. Heights in m, for unit directions. */
export class Landforms {
  /**
   * @param span Landform metres to a radian: on a larger planet the ridge and the basin grow wider, not higher.
   * @param isRounded A small planet has a sharp crest instead.
   */
  constructor(
    private readonly phase: number,
    private readonly span: number,
    private readonly isRounded: boolean,
  ) {}

  height(direction: Readonly<Point3>): number {
    const { x, y, z } = direction;
    const { phase } = this;
    const hills =
      0.85 * Math.sin(5.7 * x + phase) * Math.cos(4.8 * z - phase) + 0.6 * Math.sin(9 * y + 6 * z + 5 * x + phase);
    const furrow = Math.max(0, Math.sin(3.5 * z - 2.3 * x - 0.6 * phase));
    return hills + this.ridge(direction) + this.dunes(direction) - 2.4 * furrow * furrow + this.basin(direction);
  }

  private ridge(direction: Readonly<Point3>): number {
    const { x, y, z } = direction;
    const weight = RIDGE.weight(direction);
    if (weight === 0) return 0;
    const { phase, span, isRounded } = this;
    const across = (x * ACROSS_RIDGE.x + y * ACROSS_RIDGE.y + z * ACROSS_RIDGE.z) * span;
    const along = (x * ALONG_RIDGE.x + y * ALONG_RIDGE.y + z * ALONG_RIDGE.z) * span;
    const offCrest = across - 4 * Math.sin(0.07 * along + phase);
    const profile = isRounded ? Math.exp(-square(offCrest / 22)) : Math.max(0, 1 - Math.abs(offCrest) / 26);
    const beat = 0.12 * along + phase;
    const peaks = 0.68 + 0.32 * (isRounded ? 0.5 + 0.5 * Math.cos(beat) : 1 - Math.abs(Math.sin(beat)));
    const crest = 35 * profile * Math.exp(-square(square(along / 53))) * peaks;
    const foothills = 7 * Math.exp(-square(across / 33) - square(square(along / 62)));
    return weight * (crest + foothills);
  }

  private dunes(direction: Readonly<Point3>): number {
    const { x, z } = direction;
    const weight = DESERT.weight(direction);
    return weight === 0 ? 0 : weight * (2.3 + 1.5 * Math.sin((1.1 * x + 0.6 * z) * 26 + this.phase));
  }

  /** A bowl with a raised rim. */
  private basin({ x, y, z }: Readonly<Point3>): number {
    const cosine = x * BASIN.x + y * BASIN.y + z * BASIN.z;
    if (cosine <= BASIN_RIM) return 0;
    const fromMiddle = Math.acos(Math.min(1, cosine)) * this.span;
    return 2.5 * Math.exp(-square((fromMiddle - 26) / 4)) - 7 * (1 - smoothBetween(9, 23, fromMiddle));
  }
}

function square(value: number): number {
  return value * value;
}
