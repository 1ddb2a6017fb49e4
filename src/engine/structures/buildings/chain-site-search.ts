import { CHAIN_SITES, type ChainSite, type ChainSiteId } from '../../../catalogues/chain-sites';
import type { MapSurvey } from '../../contracts/flat-terrain';

/** A site with the place that was found for it. */
export interface ChainSiteSpot extends ChainSite {
  x: number;
  z: number;
  /** Height of the ground. */
  y: number;
  cost: number;
  /** m */
  r: number;
}

interface ChainSiteMap extends Omit<MapSurvey, 'normal'> {
  climate?(x: number, z: number): string;
}

/** Where each would like to be: shares of the map's half width and half depth. */
const preferred: Record<ChainSiteId, readonly [number, number]> = {
  sawmill: [-0.55, 0.5],
  watergarden: [0.5, 0.5],
  giantyard: [0.55, -0.55],
};

const GRID = 18; // m
const EDGE = 35;
const CLEARANCE = 26;
const RAIL_CLEARANCE = 39;
const LOWEST = 3;
const HIGHEST = 48;
const STEEPEST = 14; // between the corners
const CORNER = 17;
/** The giant lives in the desert, where there is one. */
const WRONG_CLIMATE = 300;
const WIDE_MAP = 240;

/** The best free place for each site, in the order of the table; a site without one is left out. */
export function placeChainSites(map: ChainSiteMap): ChainSiteSpot[] {
  const spots: ChainSiteSpot[] = [];
  for (const entry of CHAIN_SITES) {
    const spot = findSpot(entry, map);
    if (!spot) continue;
    map.reserve(spot.x, spot.z, CLEARANCE);
    spots.push(spot);
  }
  return spots;
}

function findSpot(entry: ChainSite, map: ChainSiteMap): ChainSiteSpot | undefined {
  const { half, halfZ, height, free, railDistance, climate } = map;
  const [fx, fz] = preferred[entry.id];
  let best: ChainSiteSpot | undefined;
  for (let z = -halfZ + EDGE; z < halfZ - EDGE; z += GRID) {
    for (let x = -half + EDGE; x < half - EDGE; x += GRID) {
      const distance = Math.hypot(x - fx * half, z - fz * halfZ);
      // No place costs less than its distance.
      if (best && distance >= best.cost) continue;
      const y = height(x, z);
      if (y < LOWEST || y > HIGHEST || !free(x, z, CLEARANCE) || railDistance(x, z) < RAIL_CLEARANCE) continue;
      const corners = [-CORNER, CORNER].flatMap((dx) => [-CORNER, CORNER].map((dz) => height(x + dx, z + dz)));
      const spread = Math.max(...corners) - Math.min(...corners);
      if (spread > STEEPEST) continue;
      const isForeign = entry.id === 'giantyard' && half > WIDE_MAP && climate?.(x, z) !== 'desert';
      const cost = distance + 3 * spread + (isForeign ? WRONG_CLIMATE : 0);
      if (!best || cost < best.cost) best = { ...entry, x, z, y, cost, r: 19 };
    }
  }
  return best;
}
