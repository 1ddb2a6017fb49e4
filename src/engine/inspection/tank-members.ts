import { Quaternion, Vector3 } from 'three';
import type { AmmoId } from '../../catalogues/ids';
import { UP } from '../../math/axes';
import type { Triple } from '../../math/vectors';
import { aimTurret } from '../../models/tanks/aim-turret';
import { restBody, takePose } from '../combat/tank/tank-pose';
import { checkTankSpot } from '../flat-world/sites/safe-tank-start';
import type { FlatGame } from '../runtime/start/flat-game';

const ROLL = new Quaternion().setFromAxisAngle(new Vector3(0, 0, 1), Math.PI);
const EDGE = 15; // m
/** The middle of the tank's body over the ground that it is put down on, m. */
const DROP = 2.4;
const BELOW_THE_MAP = -35; // m
/** Reserved ground must keep so far from where the descent begins, m. */
const APPROACH_ROOM = 12;

/** Turned to a heading, standing level. */
export const headedTo = (yaw: number): Quaternion => new Quaternion().setFromAxisAngle(UP, yaw);

/** Puts the tank down on the flat map, level and at rest. */
export function putDown(game: FlatGame, x: number, z: number, yaw: number, ground = game.terrain.heightWithDeck(x, z)) {
  moveTank(game, x, ground + DROP, z, headedTo(yaw));
}

/**
 * Record and model go with the body at once. Left to the next step, the new heading would count as a turn of the hull
 * and swing the turret back by as much, and whatever is aimed meanwhile would be aimed from the old place.
 */
export function moveTank(game: FlatGame, x: number, y: number, z: number, attitude: Quaternion): void {
  const { physics, player, layers, view } = game;
  game.resetInput();
  if (!physics.tank) return;
  restBody(physics.tank, x, y, z, attitude);
  // In another world the record belongs to the tank there.
  if (layers.isAt('surface')) takePose(player, physics.tank);
  view.aimDirty = true;
}

/** Moves the player's tank about the flat map and points its gun. */
export function tankMembers(game: FlatGame) {
  const { terrain, physics, player, view, helicopter, layers, placement, places } = game;
  return {
    relocate(x: number, z: number, yaw = 0) {
      helicopter.airlift?.stow();
      if (Math.abs(x) > terrain.half - EDGE || Math.abs(z) > terrain.halfZ - EDGE) throw new Error('Outside map');
      putDown(game, x, z, yaw);
    },

    /** Under the ground, from where the game has to bring it back. */
    dropTank() {
      const { tank } = physics;
      if (!tank) return;
      tank.position.y = BELOW_THE_MAP;
      tank.velocity.setZero();
      tank.updateAABB();
      tank.wakeUp();
    },

    /** Onto its roof. */
    rollTank() {
      const { tank } = physics;
      if (!tank) return;
      const { x, y, z, w } = headedTo(player.yaw).multiply(ROLL);
      tank.quaternion.set(x, y, z, w);
      tank.position.y += 1;
      tank.angularVelocity.setZero();
      tank.aabbNeedsUpdate = true;
      tank.wakeUp();
    },

    /** The turret's yaw is relative to the hull. */
    aim(yaw = 0, elevation = 0.3) {
      const round = layers.spherical;
      round?.aimChanged?.();
      player.ty = yaw;
      player.elev = elevation;
      if (round?.aimGun) round.aimGun();
      else aimTurret(player.t, player.yaw + yaw, elevation);
      view.aimDirty = true;
    },

    aimAt(point: Triple, ammo?: AmmoId, power = 0.65) {
      if (helicopter.airlift) helicopter.airlift.userAimed = true;
      return game.aim.aimTurretAt(point, ammo, power);
    },

    /** Whether the tank was put down, and stands now, where nothing threatens it. */
    spawnSafety() {
      const context = placement.spawnContext();
      const { pos, yaw } = player;
      const approach = game.descentApproach;
      return {
        selected: placement.lastSpawn,
        current: checkTankSpot(pos.x, pos.z, yaw, context),
        approach: approach ? checkTankSpot(approach.x, approach.z, Math.PI, context) : null,
        approachConflicts: places.reservations.filter(
          ({ x, z, r, spawn }) => approach && !spawn && Math.hypot(x - approach.x, z - approach.z) < r + APPROACH_ROOM,
        ),
        remaining: game.protection.remaining,
      };
    },
  };
}
