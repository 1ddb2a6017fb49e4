import type { StructureContext } from '../../../contracts/structure-context';
import { buildAircraft, type ParkedAircraft } from '../../../structures/buildings/aircraft-builder';
import { buildHangar } from '../../../structures/buildings/hangar-builder';
import { buildOilDepot } from '../../../structures/buildings/oil-depot-builder';
import { buildTower } from '../../../structures/buildings/tower-builder';
import { type LandmarkSite, placeLandmarkSites } from '../../../structures/sites/landmark-search';
import { Tree } from '../../scenery/tree';
import { DirtRoads } from '../dirt-roads';
import { surveyOf } from '../map-survey';
import { gradeTerrain } from '../terrain-grading';
import type { PopulationContext } from './population-context';

const GUESTS: readonly ParkedAircraft[] = ['plane', 'helicopter', 'ufo'];
const GUEST_DISTANCE = 16; // m
const GROVE = { reach: 30, step: 6, clearing: 4.8 } as const;

/** Hangar, oil depot, grove and masts of the wide map, with the roads between them. */
export function buildAirfieldSites(context: PopulationContext): void {
  const { terrain, places, contexts } = context;
  const survey = surveyOf(terrain, places);
  const sites = placeLandmarkSites({ ...survey, railDistance: terrain.railRoute && survey.railDistance });
  places.sites.push(...sites);
  for (const site of sites) {
    if (site.id === 'grove' && !site.graded) continue;
    gradeTerrain(terrain, places, site.x, site.z, site.y, site.r, { feather: site.graded ? 80 : 18 });
    site.y = survey.height(site.x, site.z) + 0.04;
  }
  const roads = new DirtRoads(terrain, places, places.roads);
  const hangar = places.site('hangar');
  const radar = places.site('radar');
  if (hangar && radar) roads.buildRoad({ x: hangar.x, z: hangar.z - 28 }, { x: radar.x, z: radar.z + 12 });
  const structures = contexts.structure();
  for (const site of sites) buildSite(context, structures, roads, site);
}

function buildSite(context: PopulationContext, ctx: StructureContext, roads: DirtRoads, site: LandmarkSite): void {
  const { places, recording } = context;
  const { x, z, id } = site;
  if (id === 'grove') plantGrove(context, site);
  else if (id === 'hangar') {
    buildAirfield(context, ctx, site, 1);
    roads.buildRoad({ x, z: z + 27 }, { x: x + 35, z: z + 90 });
  } else if (id === 'oil') {
    places.landmarks.push(...recording.recordFactory('buildOilDepot', { site: { ...site } }, buildOilDepot(ctx, site)));
    roads.buildRoad({ x, z: z + 25 }, { x: x + 5, z: z + 72 });
  } else {
    const options = { radar: id === 'radar' };
    const tower = buildTower(ctx, site, options);
    places.landmarks.push(recording.recordFactory('buildTower', { site: { ...site }, options }, tower));
  }
}

/** The hangar with its three guests, which stand so many metres towards its gate. */
export function buildAirfield(
  { places, recording }: PopulationContext,
  ctx: StructureContext,
  site: LandmarkSite,
  forward: number,
): void {
  const { x, y, z, yaw = 0 } = site;
  const { recordFactory } = recording;
  places.landmarks.push(recordFactory('buildHangar', { site: { ...site } }, buildHangar(ctx, site)));
  const groupAnchor = { x, y, z, yaw };
  for (const [index, type] of GUESTS.entries()) {
    const place = { x: x + (index - 1) * GUEST_DISTANCE, y, z: z + forward };
    places.landmarks.push(
      recordFactory('buildAircraft', { site: place, type, groupAnchor }, buildAircraft(ctx, place, type)),
    );
  }
}

/** A dense wood with a way in from the south. */
function plantGrove({ terrain, places, trees }: PopulationContext, site: LandmarkSite): void {
  const { reach, step, clearing } = GROVE;
  const planted: Tree[] = [];
  for (let dz = -reach; dz <= reach; dz += step) {
    for (let dx = -reach; dx <= reach; dx += step) {
      if (dx * dx + dz * dz > 1024 || (Math.abs(dx) < clearing && dz > 0)) continue;
      const x = site.x + dx + 0.8 * Math.sin(4 * dx + dz);
      const z = site.z + dz + 0.8 * Math.cos(3 * dz - dx);
      const height = terrain.terrainHeight(x, z);
      if (height > 2 && height < 65) planted.push(new Tree(trees, x, z, true));
    }
  }
  for (const { pos } of planted) places.reserve({ x: pos.x, z: pos.z, r: 2.5 });
  site.trees = planted.length;
}
