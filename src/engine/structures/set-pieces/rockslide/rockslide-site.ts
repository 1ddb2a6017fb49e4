import type { PointXZ, Rotation } from '../../../../math/vectors';
import type { MapSurvey } from '../../../contracts/flat-terrain';
import type { HeightAt } from '../../../contracts/ground-queries';
import { RAIL_X } from '../../../flat-world/ground/rail/straight-rail';

/** Where a rockslide stands. Its own +z points uphill. */
export interface RockslideSite {
  x: number;
  y: number;
  z: number;
  yaw: number;
  /** Unit vector downhill, seen from above. */
  down?: { x: number; y: number; z: number };
  /** On a sphere: the whole attitude, in place of the yaw. */
  quaternion?: Rotation;
}

export interface RockslideMap extends Omit<MapSurvey, 'reserve'> {
  player: PointXZ;
  yard: PointXZ;
}

interface Candidate extends PointXZ {
  down: PointXZ;
}

/** The ramp's half width and half length, m; it rises half a metre per metre. */
const RAMP = { side: 4, end: 6 } as const;
/** The ramp's foot stands this far clear of the ground, m. */
const CLEARANCE = 0.12;
const REACH = 180;
const STEP = 18;
/** Where the rocks will run, m downhill. */
const RUN = [18, 26, 35, 44];
const NEAREST = 48;
const FARTHEST = 175;
const SLOPE = { least: 0.16, best: 0.42, most: 0.75 } as const;

/** The discs that must stay clear: the ramp, and the way of its rocks. */
export function rockslideFootprint({ x, z, down }: Candidate): { x: number; z: number; r: number }[] {
  return [{ x, z, r: 18 }, ...RUN.map((way) => ({ x: x + down.x * way, z: z + down.z * way, r: 12 }))];
}

/** A hillside near the player whose foot is free; on flat maps any place will do. */
export function findRockslideSite(map: RockslideMap): (RockslideSite & Candidate) | undefined {
  const found = searchSlopes(map) ?? searchAnyGround(map);
  if (!found) return undefined;
  const { x, z, down } = found;
  const yaw = Math.atan2(-down.x, -down.z);
  return { x, z, yaw, down: { ...down, y: 0 }, y: rampBase(x, z, yaw, map.height) };
}

/** The big mountain's own slide stands below its crater, beside the road up there: its rocks go down across it. */
export function mountainRockslideSite(
  mountain: PointXZ,
  { height, normal }: Pick<MapSurvey, 'height' | 'normal'>,
): RockslideSite {
  const x = mountain.x - 36;
  const z = mountain.z + 4;
  const { x: nx, z: nz } = normal(x, z);
  const yaw = Math.atan2(-nx, -nz);
  return { x, y: rampBase(x, z, yaw, height), z, yaw };
}

/** The height at which no corner of the ramp is buried: its upper end may stand in a hill up to its own height. */
export function rampBase(x: number, z: number, yaw: number, ground: HeightAt): number {
  let base = Number.NEGATIVE_INFINITY;
  for (const across of [-RAMP.side, RAMP.side]) {
    for (const along of [-RAMP.end, RAMP.end]) {
      const cornerX = x + across * Math.cos(yaw) + along * Math.sin(yaw);
      const cornerZ = z - across * Math.sin(yaw) + along * Math.cos(yaw);
      base = Math.max(base, ground(cornerX, cornerZ) - (along + RAMP.end) / 2);
    }
  }
  return base + CLEARANCE;
}

function searchSlopes(map: RockslideMap): Candidate | undefined {
  const { height, normal, yard } = map;
  return cheapest(map, (x, z, distance, consider) => {
    const y = height(x, z);
    const { x: nx, y: ny, z: nz } = normal(x, z);
    const run = Math.hypot(nx, nz);
    const slope = run / Math.max(0.1, ny);
    if (y < 8 || y > 55 || slope < SLOPE.least || slope > SLOPE.most) return;
    if (Math.abs(x - RAIL_X) < 28 || Math.hypot(x - yard.x, z - yard.z) < 38) return;
    consider({ x: nx / run, z: nz / run }, distance + 65 * Math.abs(slope - SLOPE.best));
  });
}

function searchAnyGround(map: RockslideMap): Candidate | undefined {
  return cheapest(map, (x, z, distance, consider) => {
    const y = map.height(x, z);
    if (y < 4 || y > 55) return;
    for (let heading = 0; heading < 8; heading++) {
      const angle = (heading * Math.PI) / 4;
      consider({ x: Math.sin(angle), z: Math.cos(angle) }, distance + 0.001 * heading);
    }
  });
}

type Consider = (down: PointXZ, cost: number) => void;

/** Goes over the grid in the player's reach and keeps the first of the cheapest candidates that fit. */
function cheapest(
  map: RockslideMap,
  judge: (x: number, z: number, distance: number, consider: Consider) => void,
): Candidate | undefined {
  const { player } = map;
  let best: Candidate | undefined;
  let least = Number.POSITIVE_INFINITY;
  for (let x = -REACH; x <= REACH; x += STEP) {
    for (let z = -REACH; z <= REACH; z += STEP) {
      const distance = Math.hypot(x - player.x, z - player.z);
      if (distance < NEAREST || distance > FARTHEST) continue;
      judge(x, z, distance, (down, cost) => {
        const candidate = { x, z, down };
        if (cost >= least || !fits(candidate, map)) return;
        least = cost;
        best = candidate;
      });
    }
  }
  return best;
}

function fits(candidate: Candidate, map: RockslideMap): boolean {
  const { half, halfZ, height, railDistance, free, player, yard } = map;
  const isClear = rockslideFootprint(candidate).every(
    ({ x, z, r }) =>
      Math.abs(x) + r < half - 8 &&
      Math.abs(z) + r < halfZ - 8 &&
      Math.hypot(x - player.x, z - player.z) > r + 26 &&
      Math.hypot(x - yard.x, z - yard.z) > r + 21 &&
      railDistance(x, z) > r + 10 &&
      free(x, z, r),
  );
  const { x, z, down } = candidate;
  return isClear && RUN.every((way) => height(x + down.x * way, z + down.z * way) > 1);
}
