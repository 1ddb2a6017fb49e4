import type { FlatGame } from '../../../src/engine/runtime/start/flat-game';
import { angleDifference, clamp } from '../../../src/math/scalars';
import type { PointXZ } from '../../../src/math/vectors';
import type { CellWorld } from '../../../src/worlds/cell-world';

/** m/s, and m from a place at which he has arrived. */
const FASTEST = 14;
const ARRIVED = 5;

/** Does what the mission's marker says, with the stick and the gun alone. Call it before every step. */
export function followMarker(game: FlatGame, world: CellWorld): void {
  const { publicGame: keys, player, aim } = game;
  const { target } = world.missionState();
  if (!target) return;
  const [x, , z] = target.position;
  const isPlace = target.kind === 'waypoint' || target.kind === 'fold';
  // The last virus sits before the ridge, so all three can be shot from the fold.
  driveTo(game, isPlace ? { x, z } : undefined);
  if (isPlace || player.reload > 0 || Math.abs(player.sp) > 0.5) return;
  if (aim.aimTurretAt(target.position, 'ap', 1)) keys.fire(false);
}

export function driveTo({ publicGame: keys, player }: FlatGame, goal: PointXZ | undefined): void {
  const { pos, yaw, sp } = player;
  const distance = goal ? Math.hypot(goal.x - pos.x, goal.z - pos.z) : 0;
  keys.key('Space', distance < ARRIVED);
  if (!goal || distance < ARRIVED) {
    keys.move(0, 0);
    return;
  }
  const off = angleDifference(Math.atan2(goal.x - pos.x, goal.z - pos.z), yaw);
  const speed = Math.min(FASTEST, 0.7 * distance) * Math.max(0.15, 1 - Math.abs(off));
  keys.move(clamp(0.5 * (speed - sp), -0.5, 1), clamp(2.5 * off, -1, 1));
}
