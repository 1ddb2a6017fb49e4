import type { FlatTerrain, MapSurvey, Placement } from '../../contracts/flat-terrain';

export function surveyOf(terrain: FlatTerrain, places: Placement): MapSurvey {
  return {
    half: terrain.half,
    halfZ: terrain.halfZ,
    height: (x, z) => terrain.terrainHeight(x, z),
    normal: (x, z) => terrain.terrainNormal(x, z),
    railDistance: (x, z) => terrain.railDistance(x, z),
    free: (x, z, r) => places.isFreeSpot(x, z, r),
    reserve: (x, z, r) => places.reserve({ x, z, r }),
  };
}
