import { buildChainSite } from '../../../structures/buildings/chain-reaction-sites';
import { placeChainSites } from '../../../structures/buildings/chain-site-search';
import { climateAt } from '../../ground/climates';
import { surveyOf } from '../map-survey';
import { gradeTerrain } from '../terrain-grading';
import type { PopulationContext } from './population-context';

/** Small yards where one shot brings everything down. */
export function buildChainSites({ profile, terrain, places, contexts }: PopulationContext): void {
  const spots = placeChainSites({
    ...surveyOf(terrain, places),
    climate: (x, z) => climateAt(profile, x, z).id,
  });
  const ctx = contexts.structure();
  for (const spot of spots) {
    gradeTerrain(terrain, places, spot.x, spot.z, spot.y, spot.r + 5, { feather: 3 });
    spot.y = terrain.terrainHeight(spot.x, spot.z) + 0.08;
    places.sites.push(spot);
    const built = buildChainSite(ctx, spot);
    places.chainSites.push(built);
    places.landmarks.push(...built.entities);
  }
}
