import { Quaternion, Vector3 } from 'three';
import type { AmmoId } from '../../catalogues/ids';
import type { Triple } from '../../math/vectors';
import { aimTurret } from '../../models/aim-turret';
import { restBody } from '../runtime/run/tank-placement';
import type { FlatGame } from '../runtime/start/flat-game';

const up = new Vector3(0, 1, 0);

/** Turned to a heading, standing level. */
export const headedTo = (yaw: number): Quaternion => new Quaternion().setFromAxisAngle(up, yaw);

const EDGE = 15; // m
const DROP = 2.4; // m over the ground

/** Puts the player's tank somewhere on the flat map, aims its gun and looks at it. */
export function tankMembers(game: FlatGame) {
  const { terrain, player, view, helicopter, layers } = game;
  return {
    relocate(x: number, z: number, yaw = 0) {
      helicopter.airlift?.stow();
      if (Math.abs(x) > terrain.half - EDGE || Math.abs(z) > terrain.halfZ - EDGE) throw new Error('Outside map');
      game.resetInput();
      const { tank } = game.physics;
      if (tank) restBody(tank, x, terrain.heightWithDeck(x, z) + DROP, z, headedTo(yaw));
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
  };
}
