import type { PointXZ } from '../../../../math/vectors';
import type { WorldSite } from '../../../contracts/flat-terrain';
import { gradeTerrain } from '../terrain-grading';
import type { PopulationContext } from './population-context';

/** Name and hint as the player reads them. */
type SiteLabel = Pick<WorldSite, 'id' | 'name' | 'hint'>;

const GRID = 15; // m
const REACH = 180;
const RAIL_CLEARANCE = 16;
const CLEARANCE = 9;

/**
 * Levels the ground for a landmark. The wide map's landmarks stand where they are wanted; the classic map looks for the
 * nearest level place, and may have none.
 */
export function placeLandmark(
  context: PopulationContext,
  label: SiteLabel,
  wish: PointXZ,
  r: number,
  level?: number,
): WorldSite | undefined {
  const { terrain, places, profile } = context;
  const isClassic = profile.id === 'classic';
  const spot = isClassic ? findNearWish(context, wish, r) : wish;
  if (!spot) return undefined;
  const { x, z } = spot;
  const lowest = label.id === 'silo' ? 24 : 5;
  const target = level ?? Math.max(lowest, terrain.terrainHeight(x, z));
  gradeTerrain(terrain, places, x, z, target, r, { feather: isClassic ? 12 : 24 });
  const site = { ...label, x, y: terrain.terrainHeight(x, z) + 0.05, z, r };
  places.reserve({ x, z, r: r + CLEARANCE });
  places.sites.push(site);
  return site;
}

function findNearWish({ terrain, places }: PopulationContext, wish: PointXZ, r: number): PointXZ | undefined {
  let best: PointXZ | undefined;
  let least = Number.POSITIVE_INFINITY;
  for (let z = -REACH; z <= REACH; z += GRID) {
    for (let x = -REACH; x <= REACH; x += GRID) {
      if (terrain.terrainHeight(x, z) < 4 || terrain.railDistance(x, z) < r + RAIL_CLEARANCE) continue;
      if (!places.isFreeSpot(x, z, r + CLEARANCE)) continue;
      const cost = Math.hypot(x - wish.x, z - wish.z) + 90 * (1 - terrain.terrainNormal(x, z).y);
      if (cost >= least) continue;
      least = cost;
      best = { x, z };
    }
  }
  return best;
}
