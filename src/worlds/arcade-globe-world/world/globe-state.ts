/*
 * Builds a snapshot by asking the globe's subsystems for their own `state()` and adding single
 * fields beside them. The soil is copied because the driver rewrites that same object at each
 * ground reading, which would otherwise change older snapshots. The copies of soil and events are
 * shallow, and the wreck record is passed on by reference.
 */
import { toTriple } from '../../../math/vectors';
import type { Globe } from '../build-globe';

/**
 * Inferred from the function, so a field added or renamed there changes this type as well.
 */
export type GlobeWorldState = ReturnType<typeof globeState>;

/** The whole world as plain data, for inspection. */
export function globeState(globe: Globe) {
  const { status, player, surface, physics, driver, cameras, combatRuntime, entry } = globe;
  return {
    kind: 'arcade-globe',
    active: status.active,
    clock: status.clock,
    ticks: status.ticks,
    radius: surface.radius,
    diameter: 2 * surface.radius,
    distance: driver.distance,
    position: toTriple(physics.rootPosition()),
    hp: player.hp,
    physics: physics.state(),
    soil: { ...driver.soil },
    terrain: surface.state(),
    sourceEntry: entry
      ? {
          safe: entry.safe,
          yaw: entry.yaw,
          originalYaw: entry.originalYaw,
          reason: entry.reason,
          metrics: entry.metrics ?? null,
        }
      : null,
    startup: globe.protection.state(),
    performanceProfile: globe.performanceProfile,
    content: globe.content.state(),
    weapons: globe.weapons.state(),
    laser: globe.laser.state(),
    preview: globe.gunnery.preview.preview,
    shotCamera: cameras.shotCamera.state(),
    atlas: cameras.atlas.state(),
    replay: globe.replay.state(),
    fragments: combatRuntime.fragmentPool.state(),
    combat: { ...combatRuntime.state(), activities: globe.activities.state(), playerWreck: globe.wreck.record },
    events: [...globe.events],
    cameraMode: cameras.cameraMode,
    drawScene: globe.scene.name,
  };
}
