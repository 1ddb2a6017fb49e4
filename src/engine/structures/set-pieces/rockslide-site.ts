import type { Point3, PointXZ } from '../../../math/vectors';

/** Where a rockslide stands on a flat map. */
export interface RockslideSite {
  x: number;
  z: number;
  /** Its local +z points uphill, rad. */
  yaw: number;
  /** Unit vector downhill. */
  down: Point3;
  /** Of the ramp's foot, m. */
  y: number;
}

export interface RockslideMap {
  ground(x: number, z: number): number;
  normal(x: number, z: number): Point3;
  player: PointXZ;
  yard: PointXZ;
  railX: number;
  /** Absent: a straight railway. */
  railDistance?(x: number, z: number): number;
  free?(x: number, z: number, r: number): boolean;
  /** Half the map's width and depth, m. */
  half?: number;
  halfZ?: number;
}

type Slope = PointXZ & { down: Point3 };

const GRID = 18; // m
const REACH = 180;
const HIGHEST = 55;
const NEAREST = 48; // to the player
const FARTHEST = 175;
const RAIL_CLEARANCE = 28;
const YARD_CLEARANCE = 38;
/** Rise over run that rocks roll best on. */
const BEST_SLOPE = 0.42;
/** Where the rocks come down, m from the ramp. */
const RUN_OUT = [18, 26, 35, 44];
/** The ramp's corners, and how much it rises along its length: m. */
const HALF_WIDTH = 4;
const HALF_LENGTH = 6;
const CLEARANCE = 0.12;

/** The discs that must stay clear: the ramp and the slope below it. */
export function rockslideFootprint({ x, z, down }: Slope): { x: number; z: number; r: number }[] {
  return [{ x, z, r: 18 }, ...RUN_OUT.map((d) => ({ x: x + down.x * d, z: z + down.z * d, r: 12 }))];
}

/** The best hillside near the player; undefined when the map has none. */
export function findRockslideSite(map: RockslideMap): RockslideSite | undefined {
  const slope = findSteepSlope(map) ?? findAnySlope(map);
  if (!slope) return undefined;
  const yaw = Math.atan2(-slope.down.x, -slope.down.z);
  return { ...slope, yaw, y: rampFoot(map, slope, yaw) };
}

function findSteepSlope(map: RockslideMap): Slope | undefined {
  const { normal, railX, yard } = map;
  let best: Slope | undefined;
  let least = Number.POSITIVE_INFINITY;
  for (const { x, z, height, distance } of places(map)) {
    const { x: nx, y: ny, z: nz } = normal(x, z);
    const run = Math.hypot(nx, nz);
    const steepness = run / Math.max(0.1, ny);
    if (height < 8 || steepness < 0.16 || steepness > 0.75) continue;
    if (Math.abs(x - railX) < RAIL_CLEARANCE || Math.hypot(x - yard.x, z - yard.z) < YARD_CLEARANCE) continue;
    const cost = distance + 65 * Math.abs(steepness - BEST_SLOPE);
    const slope = { x, z, down: { x: nx / run, y: 0, z: nz / run } };
    if (cost >= least || !fits(map, slope)) continue;
    least = cost;
    best = slope;
  }
  return best;
}

/** Where no hillside will do, the ramp alone makes the slope. */
function findAnySlope(map: RockslideMap): Slope | undefined {
  let best: Slope | undefined;
  let least = Number.POSITIVE_INFINITY;
  for (const { x, z, height, distance } of places(map)) {
    if (height < 4) continue;
    for (let heading = 0; heading < 8; heading++) {
      const turn = (heading * Math.PI) / 4;
      const cost = distance + 0.001 * heading;
      const slope = { x, z, down: { x: Math.sin(turn), y: 0, z: Math.cos(turn) } };
      if (cost >= least || !fits(map, slope)) continue;
      least = cost;
      best = slope;
    }
  }
  return best;
}

function* places({ ground, player }: RockslideMap): Generator<PointXZ & { height: number; distance: number }> {
  for (let x = -REACH; x <= REACH; x += GRID) {
    for (let z = -REACH; z <= REACH; z += GRID) {
      const distance = Math.hypot(x - player.x, z - player.z);
      if (distance < NEAREST || distance > FARTHEST) continue;
      const height = ground(x, z);
      if (height <= HIGHEST) yield { x, z, height, distance };
    }
  }
}

function fits(map: RockslideMap, slope: Slope): boolean {
  const { ground, player, yard, railX, railDistance, free, half = 240, halfZ = half } = map;
  const isClear = rockslideFootprint(slope).every(
    ({ x, z, r }) =>
      Math.abs(x) + r < half - 8 &&
      Math.abs(z) + r < halfZ - 8 &&
      Math.hypot(x - player.x, z - player.z) > r + 26 &&
      Math.hypot(x - yard.x, z - yard.z) > r + 21 &&
      (railDistance?.(x, z) ?? Math.abs(x - railX)) > r + 10 &&
      (free?.(x, z, r) ?? true),
  );
  return isClear && RUN_OUT.every((d) => ground(slope.x + slope.down.x * d, slope.z + slope.down.z * d) > 1);
}

/** High enough for the ramp's surface to clear the ground at every corner. */
function rampFoot({ ground }: RockslideMap, { x, z }: Slope, yaw: number): number {
  const [sin, cos] = [Math.sin(yaw), Math.cos(yaw)];
  const feet = [-HALF_WIDTH, HALF_WIDTH].flatMap((a) =>
    [-HALF_LENGTH, HALF_LENGTH].map(
      (b) => ground(x + a * cos + b * sin, z - a * sin + b * cos) - (b + HALF_LENGTH) / 2,
    ),
  );
  return Math.max(...feet) + CLEARANCE;
}
