import { TankDriver } from '../../combat/tank/tank-driver';
import { findTankStart } from '../../flat-world/sites/safe-tank-start';
import { TankPlacement } from '../run/tank-placement';
import { TankRecovery } from '../run/tank-recovery';
import type { FlatGame } from './flat-game';

/** From the yard's ground to the middle of what stands on it, m. */
const PROP_HEIGHT = 1;

/** The body of the player's tank, where it is put down and how it is brought back. */
export function composePlacement(game: FlatGame): void {
  const { terrain, places, registry, physics, player, protection, feed, run, layers, combat, loadout, sound } = game;
  const crew = {
    ...combat.fieldRepair.playerCombatContext(),
    player,
    spec: loadout.spec,
    drone: (speed: number, alive: boolean) => sound.drone(speed, alive),
    resetControls: () => game.resetInput(),
  };
  game.driver = new TankDriver(crew, physics, player.pos);
  combat.playerDamage.watchCrashes(game.driver.tank);
  game.shadows.add(player.t.g, 5.6, 8.4, 0, () => player.alive);
  game.placement = new TankPlacement({
    terrain,
    places,
    landmarks: places.landmarks,
    enemyTanks: registry.enemyTanks,
    physics,
    player,
    protection,
    findStart: findTankStart,
    lineOfSight: game.lineOfSight,
    contact: (from, to) => combat.projectiles.surfaceShotContact(from, to, {}),
  });
  game.placement.homeSpawn.copy(places.start);
  game.recovery = new TankRecovery({
    run,
    terrain,
    places,
    physics,
    player,
    placement: game.placement,
    feed,
    replayActive: () => game.replays.active,
    currentWorld: () => layers.current,
    slots: game.slots,
    resetInput: () => game.resetInput(),
  });
}

/** Puts the player's tank down where the map begins. In the tasks it looks at their yard. */
export function placeFirstTank({ session, places, placement, physics, player }: FlatGame): void {
  physics.regions.enable([player.pos], { radius: session.touchMode ? 115 : 165 });
  const { start, firstStart, yard } = places;
  const isAtYard = session.mode === 'tasks' && yard !== undefined;
  const target = isAtYard ? yard : { x: start.x, z: start.z + 60 };
  const watched = isAtYard ? { x: yard.x, y: yard.y + PROP_HEIGHT, z: yard.z } : undefined;
  placement.placeTankAtSpawn(target, {
    watched,
    preferred: start,
    distances: [36, 48, 65, 85, 110, 150],
    lastResort: {
      x: firstStart.x,
      z: firstStart.z,
      yaw: Math.atan2(target.x - firstStart.x, target.z - firstStart.z),
    },
  });
  if (watched) placement.bringIntoView(watched);
}
