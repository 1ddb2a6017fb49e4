import type { PointXZ } from '../../../../math/vectors';
import type { MapSurvey } from '../../../contracts/flat-terrain';

interface YardMap extends Omit<MapSurvey, 'reserve'> {
  player: PointXZ;
}

interface YardSite {
  x: number;
  y: number;
  z: number;
  /** Between the highest and the lowest ground of the yard, m. */
  spread: number;
  /** 0 for even ground, 2 for the worst that will do. */
  tier: number;
}

const EDGE = 32;
const STEP = 8;
const RAIL_CLEARANCE = 37;
export const YARD_RADIUS = 21; // m

/** The most even free ground near the player, for maps on which no flat spot was left. */
export function findYardSite(map: YardMap): YardSite | undefined {
  const { half, halfZ, height, normal, railDistance, free, player } = map;
  let best: YardSite | undefined;
  let least = Number.POSITIVE_INFINITY;
  for (let z = -halfZ + EDGE; z <= halfZ - EDGE; z += STEP) {
    for (let x = -half + EDGE; x <= half - EDGE; x += STEP) {
      const distance = Math.hypot(x - player.x, z - player.z);
      // No place costs less than its distance.
      if (distance >= least || railDistance(x, z) < RAIL_CLEARANCE || !free(x, z, YARD_RADIUS)) continue;
      const y = height(x, z);
      const upright = normal(x, z).y;
      if (y < 3 || y > 52 || upright < 0.78) continue;
      const heights = [-19, 0, 19].flatMap((a) => [-16, 0, 19].map((b) => height(x + a, z + b)));
      const lowest = Math.min(...heights);
      if (lowest < 2.5) continue;
      const spread = Math.max(...heights) - lowest;
      const tier = tierOf(spread, upright);
      const cost = 10000 * tier + distance + 12 * spread + 180 * (1 - upright);
      if (cost >= least) continue;
      least = cost;
      best = { x, y, z, spread, tier };
    }
  }
  return best;
}

function tierOf(spread: number, upright: number): number {
  if (spread <= 4 && upright > 0.9) return 0;
  return spread <= 9 && upright > 0.83 ? 1 : 2;
}
