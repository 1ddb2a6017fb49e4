import { LANDMARK_SITES, type LandmarkSiteEntry } from '../../../catalogues/landmark-sites';
import type { MapSurvey, WorldSite } from '../../contracts/flat-terrain';

interface LandmarkMap extends Omit<MapSurvey, 'normal' | 'railDistance'> {
  /** Absent: a straight railway. */
  railDistance?: MapSurvey['railDistance'];
}

export interface LandmarkSite extends WorldSite {
  /** The ground there has to be levelled to the site's height. */
  graded?: true;
}

/** Only maps wider than this have landmark sites, m from the middle. */
const WIDE_MAP = 240;
const STRAIGHT_RAIL_X = -92;
const GRID = 20;
const EDGE = 65;
const CLEARANCE = 15;
const RAIL_CLEARANCE = 22;
const LOWEST = 3;
/** On rough ground the search takes any place on the right side of the railway and levels it. */
const ROUGH = { edge: 70, railClearance: 26, lowest: -12, wanted: 24 } as const;

type Candidate = { x: number; z: number; y: number };

/** A place for each landmark, in the order of the table. Fails when one finds none. */
export function placeLandmarkSites(map: LandmarkMap): LandmarkSite[] {
  if (map.half <= WIDE_MAP) return [];
  return LANDMARK_SITES.map((entry) => {
    const site = findEvenGround(entry, map) ?? (map.railDistance && findAnyGround(entry, map));
    if (!site) throw new Error(`Нет безопасного места для ${entry.id}`);
    map.reserve(site.x, site.z, entry.r + CLEARANCE);
    return site;
  });
}

function findEvenGround(entry: LandmarkSiteEntry, map: LandmarkMap): LandmarkSite | undefined {
  const { id, r } = entry;
  const { height, railDistance } = map;
  const highest = id === 'radar' ? 95 : 48;
  const steepest = id === 'radar' ? 30 : id === 'grove' ? 24 : 12;
  const best = cheapest(entry, map, EDGE, (x, z, distance) => {
    if (railDistance && !isInQuadrant(entry, x, z)) return undefined;
    const toRail = railDistance?.(x, z) ?? Math.abs(x - STRAIGHT_RAIL_X);
    if (toRail < r + RAIL_CLEARANCE || !map.free(x, z, r + CLEARANCE)) return undefined;
    const y = height(x, z);
    const corners = [-r, r].flatMap((dx) => [-r, r].map((dz) => height(x + dx, z + dz)));
    const lowest = Math.min(...corners);
    const spread = Math.max(...corners) - lowest;
    if (Math.min(y, lowest) < LOWEST || y > highest || spread > steepest) return undefined;
    // The radar looks for the highest ground.
    return { y, cost: distance + 2 * spread - (id === 'radar' ? 15 * y : 0) };
  });
  return best && place(entry, best);
}

function findAnyGround(entry: LandmarkSiteEntry, map: LandmarkMap): LandmarkSite | undefined {
  const { id, r } = entry;
  const best = cheapest(entry, map, ROUGH.edge, (x, z, distance) => {
    if (!isInQuadrant(entry, x, z) || !map.free(x, z, r + CLEARANCE)) return undefined;
    if ((map.railDistance?.(x, z) ?? 0) < r + ROUGH.railClearance) return undefined;
    const ground = map.height(x, z);
    if (ground < ROUGH.lowest) return undefined;
    const y = Math.min(id === 'radar' ? 85 : 42, Math.max(8, ground));
    return { y, cost: distance + 0.6 * Math.abs(ground - ROUGH.wanted) };
  });
  return best && { ...place(entry, best), graded: true };
}

/** The first of the cheapest places of the grid; the distance is that to the place the entry would like. */
function cheapest(
  { id, x: fx, z: fz }: LandmarkSiteEntry,
  { half, halfZ }: LandmarkMap,
  edge: number,
  judge: (x: number, z: number, distance: number) => { y: number; cost: number } | undefined,
): Candidate | undefined {
  let best: Candidate | undefined;
  let least = Number.POSITIVE_INFINITY;
  for (let z = -halfZ + edge; z < halfZ - edge; z += GRID) {
    for (let x = -half + edge; x < half - edge; x += GRID) {
      if (id === 'radar' && (x < 130 || z > -180)) continue;
      const distance = Math.hypot(x - fx * half, z - fz * halfZ);
      // Only the radar's height can make a place cheaper than its distance.
      if (id !== 'radar' && distance >= least) continue;
      const verdict = judge(x, z, distance);
      if (!verdict || verdict.cost >= least) continue;
      least = verdict.cost;
      best = { x, z, y: verdict.y };
    }
  }
  return best;
}

const isInQuadrant = (entry: LandmarkSiteEntry, x: number, z: number): boolean =>
  Math.sign(x) === Math.sign(entry.x) && Math.sign(z) === Math.sign(entry.z);

const place = ({ id, name, hint, r }: LandmarkSiteEntry, spot: Candidate): LandmarkSite => ({
  id,
  name,
  hint,
  r,
  ...spot,
});
