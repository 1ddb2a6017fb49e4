import { CROSSING_PAD } from '../../../catalogues/landmark-sites';
import type { RailRoute, RailSample } from '../../contracts/structure-context';

export interface RailCrossing {
  x: number;
  z: number;
  /** A little above the rail, m. */
  y: number;
  /** Unit vector across the track: the way the road runs. */
  nx: number;
  nz: number;
}

interface CrossingMap {
  /** Absent where the railway is the straight line x = railX. */
  route?: Pick<RailRoute, 'length' | 'at'>;
  railX: number;
  railHeight(z: number): number;
  halfDepth: number;
  height(x: number, z: number): number;
  clear?(x: number, z: number, r?: number): boolean;
}

type TrackPoint = Pick<RailSample, 'x' | 'y' | 'z' | 'tx' | 'tz'>;

const SPACING = 60; // m
const BESIDE = 22; // where the ground on both sides is measured
const LOWEST = 1.5;
const STEP_AT_RAIL = 2.2;
const STEP_BESIDE = 7;

/** Places where a road can cross the railway, along the line. */
export function findRailCrossings(map: CrossingMap): RailCrossing[] {
  const crossings: RailCrossing[] = [];
  for (const { x, y, z, tx, tz } of map.route ? candidatesOnRoute(map.route) : candidatesOnLine(map)) {
    if (crossings.some((other) => Math.hypot(other.x - x, other.z - z) < SPACING)) continue;
    const crossing = { x, z, y: y + 0.1, nx: tz, nz: -tx };
    if (isLevel(map, crossing, y) && (!map.route || hasRoomForPad(map, crossing))) crossings.push(crossing);
  }
  return crossings;
}

function* candidatesOnRoute(route: Pick<RailRoute, 'length' | 'at'>): Iterable<TrackPoint> {
  for (let s = 40; s < route.length - 30; s += 100)
    for (const shift of [0, 12, -12, 24, -24]) yield route.at(s + shift);
}

function* candidatesOnLine({ railX, railHeight, halfDepth }: CrossingMap): Iterable<TrackPoint> {
  for (let z = -halfDepth + 55; z < halfDepth - 45; z += 64) yield { x: railX, y: railHeight(z), z, tx: 0, tz: 1 };
}

function isLevel({ height, clear }: CrossingMap, { x, z, nx, nz }: RailCrossing, rail: number): boolean {
  const here = height(x, z);
  if (here < LOWEST || Math.abs(here - rail) > STEP_AT_RAIL) return false;
  for (const side of [-BESIDE, BESIDE]) {
    const beside = height(x + nx * side, z + nz * side);
    if (beside < LOWEST || Math.abs(beside - rail) > STEP_BESIDE) return false;
  }
  return clear?.(x, z) ?? true;
}

function hasRoomForPad({ height, clear }: CrossingMap, { x, z, nx, nz }: RailCrossing): boolean {
  const { length, width } = CROSSING_PAD;
  for (let along = -length; along <= length; along += 8) {
    for (const across of [-width, 0, width]) {
      if (height(x + nx * along - nz * across, z + nz * along + nx * across) < LOWEST) return false;
    }
  }
  for (let along = -length; along <= length; along += length / 2) {
    if (clear && !clear(x + nx * along, z + nz * along, 8)) return false;
  }
  return true;
}
