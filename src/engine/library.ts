/**
 * The one door through which the further worlds take engine code. It hands out mechanisms, never the runtime's state,
 * and nothing here does anything by being imported. The lines are sorted by path, and so grouped by room.
 */

export { patchShader } from '../models/kit/patch-shader';
export { firstMeshHit, MeshHit, type MeshHitOptions } from './combat/damage/first-mesh-hit';
export { damageSmokePoints } from './combat/damage/tank-combat';
export { ShotOrbit } from './combat/rounds/shot-orbit';
export { transferYaw } from './combat/tank/transfer-yaw';
export { CombatEffects } from './effects/combat-effects';
export { DebrisDust } from './effects/debris-dust';
export { FireAndDust } from './effects/fire-and-dust';
export { FlatGround } from './ground-frame/flat-ground';
export { SphericalGround } from './ground-frame/spherical-ground';
export { allowBatching } from './rendering/batch-materials';
export { clearCameraArm } from './rendering/camera-arm';
export { type Haze, type MatteLight, setMatteLight, shareMatteLight } from './rendering/matte-light';
export { drawMinimapPlayer } from './rendering/minimap-player';
export { type Posable, SceneDrawer } from './rendering/scene-drawer';
export type { Frusta } from './rendering/view-frusta';
export { StepStages } from './stepping/step-stages';
export { updateSlingCables } from './structures/aircraft/sling-cables';
