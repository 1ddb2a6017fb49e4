import type { TsarMountain } from '../../../../catalogues/tsar-mountain';
import { clamp, lerp, smoothRamp } from '../../../../math/scalars';
import type { Point3 } from '../../../../math/vectors';
import type { FrontierContext } from '../../../contracts/structure-context';
import {
  buildBunker,
  buildCheckpoint,
  buildFumarole,
  buildWatchtower,
} from '../../../structures/frontier/frontier-outposts';
import { type FrontierSite, planFrontierSites } from '../../../structures/frontier/frontier-plan';
import { buildSpaceport } from '../../../structures/frontier/spaceport-builder';
import { DirtRoads } from '../dirt-roads';
import { surveyOf } from '../map-survey';
import { gradeTerrain } from '../terrain-grading';
import type { PopulationContext } from './population-context';

/** Of the road that winds once round the mountain, m from its middle. */
const SPIRAL = { outside: 155, inside: 15, points: 241 } as const;
/** Half the road's bed, and with it the slope beside it; m. */
const BED = 8;
const SHOULDER = 22;

/** What stands round the tsar mountain and along the border of the wide map. */
export function buildFrontierSites(context: PopulationContext): void {
  const { profile, terrain, places, contexts } = context;
  const { mountain } = terrain;
  if (!mountain) return;
  const planned = planFrontierSites({ ...surveyOf(terrain, places), profile });
  places.frontierSites.push(...planned);
  for (const site of planned) {
    gradeTerrain(terrain, places, site.x, site.z, site.y, site.r, { feather: site.feather });
    site.y = terrain.terrainHeight(site.x, site.z) + 0.04;
  }
  const frontier = contexts.frontier();
  for (const site of planned) buildFrontierSite(context, frontier, site, mountain);
  places.sites.push(...planned);

  const [spaceport, checkpoint, bunker, crater] = ['spaceport', 'checkpoint', 'bunker', 'crater'].map((id) =>
    planned.find((site) => site.id === id),
  ) as [FrontierSite, FrontierSite, FrontierSite, FrontierSite];
  const roads = new DirtRoads(terrain, places, places.roads);
  roads.buildRoad({ x: spaceport.x, z: spaceport.z + 48 }, checkpoint);
  roads.buildRoad({ x: checkpoint.x + 24, z: checkpoint.z }, { x: bunker.x, z: bunker.z + 35 });
  const spiral = planSpiral(mountain, spaceport.y, crater.y);
  cutSpiral(context, mountain, spiral);
  roads.buildRoad(spiral[0]!, crater, spiral);
  // The mountain's own rockslide.
  places.reserve({ x: mountain.x - 47, z: mountain.z + 5, r: 15 });
}

function buildFrontierSite(
  { places, recording }: PopulationContext,
  frontier: FrontierContext,
  site: FrontierSite,
  mountain: TsarMountain,
): void {
  const { recordFactory } = recording;
  const { landmarks } = places;
  const { id } = site;
  if (id === 'spaceport') {
    const port = { ...site, gunShifts: [0, 0] };
    places.spaceport = recordFactory('buildSpaceport', { site: port }, buildSpaceport(frontier, port));
    landmarks.push(...places.spaceport.entities);
  } else if (id === 'crater') {
    landmarks.push(recordFactory('buildFumarole', { site: { ...site } }, buildFumarole(frontier, site)));
  } else if (id === 'bunker') {
    // Its gate looks away from the mountain.
    const turned = { ...site, yaw: Math.atan2(site.x - mountain.x, site.z - mountain.z) };
    landmarks.push(recordFactory('buildBunker', { site: turned }, buildBunker(frontier, turned)));
  } else if (id.startsWith('checkpoint')) {
    landmarks.push(recordFactory('buildCheckpoint', { site: { ...site } }, buildCheckpoint(frontier, site)));
  } else landmarks.push(recordFactory('buildWatchtower', { site: { ...site } }, buildWatchtower(frontier, site)));
}

/** Once round the mountain, from the spaceport up to the crater, climbing evenly. */
function planSpiral({ x, z }: TsarMountain, bottom: number, top: number): Point3[] {
  const points = Array.from({ length: SPIRAL.points }, (_, index) => {
    const share = index / (SPIRAL.points - 1);
    const radius = lerp(SPIRAL.outside, SPIRAL.inside, share);
    const angle = 2 * Math.PI * share;
    return { x: x + Math.sin(angle) * radius, y: 0, z: z + Math.cos(angle) * radius };
  });
  let travelled = 0;
  const distances = points.map((point, index) => {
    const before = points[index - 1] ?? point;
    travelled += Math.hypot(point.x - before.x, point.z - before.z);
    return travelled;
  });
  for (const [index, point] of points.entries()) {
    point.y = lerp(bottom, top, distances[index]! / travelled);
  }
  return points;
}

/** Cuts the road's bed into the slope. */
function cutSpiral({ terrain }: PopulationContext, mountain: TsarMountain, spiral: readonly Point3[]): void {
  const reach = SPIRAL.outside + SHOULDER;
  const range = terrain.reshape(mountain.x, mountain.z, reach, (x, z, height) => {
    if (Math.hypot(x - mountain.x, z - mountain.z) > reach) return undefined;
    const { distance, level } = nearestOnPath(spiral, x, z);
    return distance < SHOULDER ? lerp(height, level, smoothRamp((SHOULDER - distance) / (SHOULDER - BED))) : undefined;
  });
  terrain.refresh(...range);
}

function nearestOnPath(path: readonly Point3[], x: number, z: number): { distance: number; level: number } {
  let least = Number.POSITIVE_INFINITY;
  let level = 0;
  for (let index = 1; index < path.length; index++) {
    const from = path[index - 1]!;
    const to = path[index]!;
    const dx = to.x - from.x;
    const dz = to.z - from.z;
    const share = clamp(((x - from.x) * dx + (z - from.z) * dz) / (dx * dx + dz * dz), 0, 1);
    const square = (x - from.x - dx * share) ** 2 + (z - from.z - dz * share) ** 2;
    if (square >= least) continue;
    least = square;
    level = lerp(from.y, to.y, share);
  }
  return { distance: Math.sqrt(least), level };
}
