/** What the globe and the cell planet share: ground, driving, gunnery and cameras on a sphere. */
export type { BiomeId, BiomeSample, PlanetBiome } from './geography/biomes';
export type { DistrictId, Lake, LakeDistrict, PlanetLocation } from './geography/districts';
export type { LakeSample } from './geography/lakes';
export { buildPlanetLocations, type LocationSurface, type PlanetLocations } from './geography/locations';
export type { RiverSample } from './geography/river';
export {
  CELL_PLANET_DEFAULTS,
  type ColliderPolicy,
  detailOf,
  isLightweightDetail,
  LIGHTWEIGHT_COLLIDER_POLICY,
  type PlanetDetail,
} from './geography/settings';
export type { PlanetTopography } from './geography/topography';
export { makeWaterReading, sphereWaterReading, type WaterReading } from './geography/water-readings';
export { surfaceFrame, tangentBasis } from './ground/frames';
export type { GroundContact, PlanetGround } from './ground/planet-ground';
export { createPlanetTerrain, type PlanetTerrain } from './ground/planet-terrain';
export type { PatchSize, TerrainPatch } from './ground/terrain-patch';
