import { flatLength, smoothBetween } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';
import { type DistrictCoordinates, districtCoordinates, type Lake, type LakeDistrict } from './districts';

/** A place as a lake sees it; its lengths are measured with the lake's stretch taken out. */
export interface LakeSample extends DistrictCoordinates {
  angle: number;
  /** Negative in the lake, m. */
  distanceToShore: number;
  liquid: boolean;
  wet: number;
  depth: number;
  shore: boolean;
}

/** No bay reaches farther than this many of the lake's radii. */
export const WIDEST_BAY = 1.2;

export function emptyLakeSample(): LakeSample {
  return { u: 0, v: 0, distance: 0, angle: 0, distanceToShore: 0, liquid: false, wet: 0, depth: 0, shore: false };
}

/** From the lake's middle to its shore, m. */
export function lakeOutline({ radius, phase }: Lake, angle: number): number {
  const bays =
    0.105 * Math.sin(3 * angle + phase) + 0.06 * Math.cos(5 * angle - 0.7 * phase) + 0.035 * Math.sin(2 * angle + 1.1);
  return radius * (1 + bays);
}

/** For a unit direction. */
export function sampleLake(
  district: LakeDistrict,
  planetRadius: number,
  direction: Readonly<Point3>,
  out: LakeSample,
): LakeSample {
  const { water } = district;
  districtCoordinates(district, planetRadius, direction, out);
  const across = out.u / water.aspect[0];
  const along = out.v / water.aspect[1];
  const fromMiddle = flatLength(across, along);
  out.angle = Math.atan2(along, across);
  const edge = lakeOutline(water, out.angle);
  out.distanceToShore = fromMiddle - edge;
  out.liquid = out.distanceToShore <= 0;
  out.wet = 1 - smoothBetween(-3, water.wetWidth, out.distanceToShore);
  out.depth = water.maxDepth * smoothBetween(0, 0.72, 1 - fromMiddle / edge);
  out.shore = Math.abs(out.distanceToShore) < water.wetWidth;
  return out;
}
