/**
 * What the further worlds take from the engine. They load after it, each as a script of its own, and import nothing else
 * of it. Nothing here does anything by being imported.
 */

export { damageSmokePoints } from './combat/damage/tank-combat';
export { ShotOrbit } from './combat/rounds/shot-orbit';
export { transferYaw } from './combat/tank/transfer-yaw';
export { CombatEffects } from './effects/combat-effects';
export { clearCameraArm } from './rendering/camera-arm';
export { drawMinimapPlayer } from './rendering/minimap-player';
export { updateSlingCables } from './structures/aircraft/sling-cables';
