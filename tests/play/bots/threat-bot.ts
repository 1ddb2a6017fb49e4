import { Vector3 } from 'three';
import { clamp } from '../../../src/math/scalars';
import type { PlanetGame } from '../games/planet-game';

export function putDown({ world }: PlanetGame, place: Vector3, towards: Vector3): void {
  world.relocate(place.clone().normalize().toArray(), towards.clone().sub(place).toArray());
}

/** Puts the tank on the deck of a carrier, as fast as that. */
export function board({ world, planet }: PlanetGame, carrierId: string): void {
  const { tank } = planet.physics;
  const { position, normal, forward, quaternion, velocity } = planet.traffic.predict(carrierId)!;
  world.relocate(normal.toArray(), forward.toArray());
  tank.position.set(...position.addScaledVector(normal, 2).toArray());
  tank.quaternion.set(...quaternion.toArray());
  tank.velocity.set(...velocity.toArray());
}

/** Sets the stick for one step. */
export function steerTo({ game, planet }: Pick<PlanetGame, 'game' | 'planet'>, goal: Vector3, speed = 14): void {
  const { player, publicGame: keys } = game;
  const { forward, right } = planet.tank.frame();
  const way = goal.clone().sub(player.pos);
  const off = Math.atan2(way.dot(right), way.dot(forward));
  keys.move(clamp(speed * Math.max(0.15, 1 - Math.abs(off)) - player.sp, -1, 1), clamp(2.5 * off, -1, 1));
}

/** Straight there, and then he lets go; true if he has arrived in that time. */
export function driveTo({ game, planet, pass }: PlanetGame, goal: Vector3, seconds: number, speed = 14): boolean {
  const { player, publicGame: keys } = game;
  const isThere = (): boolean => player.pos.distanceTo(goal) < 2.5;
  pass(seconds, () => {
    steerTo({ game, planet }, goal, speed);
    return isThere();
  });
  keys.move(0, 0);
  return isThere();
}

/** Waits for the reload, lays the gun, fires, and sees the shell arrive. */
export function shootAt({ game, world, planet, pass }: PlanetGame, mark: Vector3 | (() => Vector3)): void {
  pass(8, () => game.player.reload <= 0);
  world.aimAt(mark instanceof Vector3 ? mark : mark());
  world.fire();
  const round = planet.gunnery.shots.latest?.round;
  pass(3, () => !round?.alive);
  pass(0.05);
}
