import { clamp } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';

/** Water at a point. Heights are metres above the base radius. */
export interface WaterReading {
  /** The point lies where a body of water is, even if its bed stands dry. */
  covered: boolean;
  liquid: boolean;
  level: number;
  depth: number;
  bedDepth: number;
  /** Above the water's surface; negative below. */
  signedDistance: number;
  /** How deep the point lies under the surface, at most as deep as the bed. */
  immersion: number;
  submerged: boolean;
  /** 0..1 */
  wet: number;
}

interface WaterBody {
  bedHeight: number;
  level?: number;
  covered?: boolean;
  wet?: number;
}

/** Deeper water drags no harder, m. */
export const FULL_DRAG_DEPTH = 1.6;

export function makeWaterReading(water: WaterBody & { pointHeight: number }): WaterReading {
  return readWater(water.pointHeight, water);
}

export function sphereWaterReading(
  point: Readonly<Point3>,
  water: WaterBody & { radius: number; center?: Readonly<Point3> },
): WaterReading {
  const { radius, center } = water;
  const x = point.x - (center?.x ?? 0);
  const y = point.y - (center?.y ?? 0);
  const z = point.z - (center?.z ?? 0);
  return readWater(Math.sqrt(x * x + y * y + z * z) - radius, water);
}

/** The share of its speed that a wading tank loses in a second. */
export function liquidDrag(depth?: number): number {
  if (depth === undefined || !Number.isFinite(depth) || depth <= 0) return 0;
  return 0.3 + 0.24 * Math.min(FULL_DRAG_DEPTH, depth);
}

function readWater(pointHeight: number, { bedHeight, level = 0, covered = true, wet = 0 }: WaterBody): WaterReading {
  const depth = covered ? Math.max(0, level - bedHeight) : 0;
  const liquid = depth > 1e-6;
  const signedDistance = pointHeight - level;
  const immersion = liquid ? clamp(-signedDistance, 0, depth) : 0;
  return { covered, liquid, level, depth, bedDepth: depth, signedDistance, immersion, submerged: immersion > 0, wet };
}
