/** What the globe and the cell planet share: ground, driving, gunnery and cameras on a sphere. */

export { standCamera } from './cameras/camera-pose';
export { type AtlasRegion, PlanetAtlasCamera } from './cameras/planet-atlas-camera';
export { type FollowedShot, PlanetShotCamera } from './cameras/planet-shot-camera';
export { ATLAS_PRESETS } from './cameras/presets';
export { isGroundBody } from './colliders/planet-broadphase';
export type { ColliderPatch } from './colliders/terrain-colliders';
export {
  centralGravityStep,
  type EnvironmentAcceleration,
  type OrbitalElements,
  orbitalElements,
  type PulledKind,
  radialGravity,
} from './flight/central-field';
export {
  FLIGHT_STEP,
  type FlightField,
  ROUND_RADIUS,
  type SegmentContact,
  type TargetContact,
} from './flight/flight-field';
export type { GroundHit, PierceDecision } from './flight/planet-rounds';
export type { RoundRecord } from './flight/round-record';
export {
  advanceTrajectoryPrediction,
  beginTrajectoryPrediction,
  type TargetTest,
  type TrajectoryPrediction,
} from './flight/trajectory-prediction';
export {
  type DistrictId,
  districtCoordinates,
  hasLake,
  type LakeDistrict,
  type PlanetLocation,
  WATER_LEVEL,
} from './geography/districts';
export { buildPlanetLocations, type LocationSurface, type PlanetLocations } from './geography/locations';
export {
  CELL_PLANET_DEFAULTS,
  detailOf,
  isLightweightDetail,
  type PlanetDetail,
} from './geography/settings';
export type { PlanetTopography } from './geography/topography';
export { makeWaterReading, sphereWaterReading, type WaterReading } from './geography/water-readings';
export { emptyFrame, surfaceFrame, type TangentBasis } from './ground/frames';
export type { GroundContact, PlanetGround } from './ground/planet-ground';
export { createPlanetTerrain, type PlanetTerrain } from './ground/planet-terrain';
export type { PatchSize, TerrainPatch } from './ground/terrain-patch';
export { nodeHeight } from './ground/terrain-patch';
export { createPathLine, setPathLine } from './gunnery/path-line';
export { PlanetGun } from './gunnery/planet-gun';
export type { OrbitClass, PreviewJob } from './gunnery/shot-preview';
export { SphereDriver, type SphereDriverParts } from './gunnery/sphere-driver';
export { SphereGunnery } from './gunnery/sphere-gunnery';
export { TankOnSphere } from './gunnery/tank-on-sphere';
export type { PlanetPhysicsOptions } from './physics/physics-options';
export { PlanetPhysics } from './physics/planet-physics';
export { type TrackSole, trackSolePoints } from './physics/track-soles';
export { type WithTank, withTank } from './physics/with-tank';
export type { AtlasMode } from './view/atlas-mode';
export type { CameraDirector } from './view/camera-director';
export { type ChaseArm, NEAR_ARM } from './view/chase-camera';
export { MinimapProjection } from './view/minimap-projection';
export { addButton, addOption, addPanel, addSelect, addText } from './view/panel-parts';
export { SphereCameras } from './view/sphere-cameras';
export { SphereWorld } from './view/sphere-world';
