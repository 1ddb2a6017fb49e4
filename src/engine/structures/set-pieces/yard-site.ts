import type { Point3, PointXZ } from '../../../math/vectors';

export interface YardSite extends Point3 {
  /** Between the lowest and the highest ground of the yard, m. */
  spread: number;
  /** 0 for good ground, 2 for the worst that will do. */
  tier: 0 | 1 | 2;
}

export interface YardMap {
  height(x: number, z: number): number;
  normal(x: number, z: number): Point3;
  player: PointXZ;
  railX: number;
  /** Absent: a straight railway. */
  railDistance?(x: number, z: number): number;
  free(x: number, z: number, r: number): boolean;
  /** Half the map's width and depth, m. */
  half?: number;
  halfZ?: number;
}

const GRID = 8; // m
const EDGE = 32;
const RADIUS = 21;
const RAIL_CLEARANCE = 37;
const LOWEST = 2.5;

/** The best ground for the physics yard on a map where the player's own surroundings have none. */
export function findYardSite(map: YardMap): YardSite | undefined {
  const { height, normal, player, railX, railDistance, free, half = 240, halfZ = half } = map;
  let best: YardSite | undefined;
  let least = Number.POSITIVE_INFINITY;
  for (let z = EDGE - halfZ; z <= halfZ - EDGE; z += GRID) {
    for (let x = EDGE - half; x <= half - EDGE; x += GRID) {
      const toRail = railDistance?.(x, z) ?? Math.abs(x - railX);
      if (toRail < RAIL_CLEARANCE || !free(x, z, RADIUS)) continue;
      const y = height(x, z);
      const upright = normal(x, z).y;
      if (y < 3 || y > 52 || upright < 0.78) continue;
      const ground = [-19, 0, 19].flatMap((dx) => [-16, 0, 16].map((dz) => height(x + dx, z + dz)));
      const lowest = Math.min(...ground);
      if (lowest < LOWEST) continue;
      const spread = Math.max(...ground) - lowest;
      const tier = spread <= 4 && upright > 0.9 ? 0 : spread <= 9 && upright > 0.83 ? 1 : 2;
      const cost = 10000 * tier + Math.hypot(x - player.x, z - player.z) + 12 * spread + 180 * (1 - upright);
      if (cost >= least) continue;
      least = cost;
      best = { x, y, z, spread, tier };
    }
  }
  return best;
}
