/**
 * What the further worlds take from the engine. They load after it, each as a script of its own, and import nothing else
 * of it. Nothing here does anything by being imported.
 */
export { CombatEffects } from './combat/blasts/combat-effects';
export { damageSmokePoints } from './combat/damage/tank-combat';
export { ShotOrbit } from './combat/rounds/shot-orbit';
export { transferYaw } from './runtime/control/transfer-yaw';
export { clearCameraArm } from './runtime/frame/camera/camera-arm';
export { drawMinimapPlayer } from './runtime/hud/minimap';
export { updateSlingCables } from './structures/aircraft/sling-cables';
