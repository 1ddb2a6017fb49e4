/**
 * The one door through which the further worlds take engine code. It hands out mechanisms, never the runtime's state,
 * and nothing here does anything by being imported. The lines are sorted by path, and so grouped by room.
 */

export { patchShader } from '../models/kit/patch-shader';
export { type CollideEvent, contactPointOn } from './combat/blasts/contact-sides';
export { firstMeshHit, MeshHit, type MeshHitOptions } from './combat/damage/first-mesh-hit';
export { hitSnapshot } from './combat/damage/hit-snapshot';
export { damageSmokePoints } from './combat/damage/tank-combat';
export { type ActorFractureOptions, fractureActorMesh } from './combat/debris/actor-fracture';
export { DebrisPool } from './combat/debris/debris-pool';
export { createWorldLaser } from './combat/laser/world-laser';
export { CLUSTER_CHARGES, clusterBomblets, clusterShouldOpen } from './combat/rounds/cluster';
export { RECOIL_WAY } from './combat/rounds/muzzle-launch';
export { createPearBody } from './combat/rounds/pear-body';
export {
  HEAVY_RECOIL,
  MUZZLE_TIME,
  PIERCE_DAMAGE,
  PIERCE_ENERGY,
  PIERCE_SPEED,
  RECOIL,
  RICOCHET_LOSS,
} from './combat/rounds/round-figures';
export { shotContact, type TestedShot } from './combat/rounds/shot-contact';
export { ShotOrbit } from './combat/rounds/shot-orbit';
export { ROOT_OFFSET } from './combat/tank/tank-chassis';
export { restBody, takePose } from './combat/tank/tank-pose';
export {
  countDownReload,
  easeRecoil,
  showTornBelts,
  steadyAim,
  TrackPrints,
  turnWheels,
} from './combat/tank/tank-upkeep';
export { TerrainPhysics } from './combat/tank/terrain-physics';
export { transferYaw } from './combat/tank/transfer-yaw';
export { CombatEffects } from './effects/combat-effects';
export { DebrisDust } from './effects/debris-dust';
export { FireAndDust } from './effects/fire-and-dust';
export { createGroundSampler, type GroundSampler } from './flat-world/ground/ground-sampler';
export { type ChartCoordinates, type ChartFrame, OriginalWorldChart } from './flat-world/ground/original-world-chart';
export { createWaterFeatures, type WaterFeatures } from './flat-world/ground/water/water-features';
export { FlatGround } from './ground-frame/flat-ground';
export { SphericalGround } from './ground-frame/spherical-ground';
export { PhysicsRegions } from './physics/bodies/physics-regions';
export { cameraPointClear, isCameraObstacle } from './physics/queries/camera-obstacles';
export { pointVelocity } from './physics/queries/point-velocity';
export { allowBatching } from './rendering/batch-materials';
export { clearCameraArm } from './rendering/camera-arm';
export { type Haze, type MatteLight, setMatteLight, shareMatteLight } from './rendering/matte-light';
export { drawMinimapPlayer } from './rendering/minimap-player';
export { type Posable, SceneDrawer } from './rendering/scene-drawer';
export { SteadyArm } from './rendering/steady-arm';
export type { Frusta } from './rendering/view-frusta';
export { StepStages } from './stepping/step-stages';
export { updateSlingCables } from './structures/aircraft/sling-cables';
