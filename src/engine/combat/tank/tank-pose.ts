import type { Body } from 'cannon-es';
import { Quaternion, Vector3 } from 'three';
import { angleDifference } from '../../../math/scalars';
import type { PlayerRecord } from '../../contracts/player-record';
import { ROOT_OFFSET } from './tank-chassis';

/** The ground point of the model in the frame of the chassis body, m. */
const GROUND_POINT = new Vector3(0, -ROOT_OFFSET, 0);

const attitude = new Quaternion();
const forward = new Vector3();

/** Takes the player's record and model to where the chassis is. */
export function takePose(player: PlayerRecord, tank: Body): void {
  attitude.copy(tank.quaternion);
  forward.set(0, 0, 1).applyQuaternion(attitude);
  const yaw = Math.atan2(forward.x, forward.z);
  // The turret keeps its heading in the world while the hull turns under it.
  player.ty -= angleDifference(yaw, player.yaw);
  player.yaw = yaw;
  player.sp = tank.velocity.x * forward.x + tank.velocity.z * forward.z;
  player.pos.copy(GROUND_POINT).applyQuaternion(attitude).add(tank.position);
  player.t.g.position.copy(player.pos);
  player.t.g.quaternion.copy(attitude);
}

/** Puts a body somewhere, at rest. */
export function restBody(body: Body, x: number, y: number, z: number, orientation: Quaternion): void {
  body.position.set(x, y, z);
  body.quaternion.set(orientation.x, orientation.y, orientation.z, orientation.w);
  body.velocity.setZero();
  body.angularVelocity.setZero();
  body.aabbNeedsUpdate = true;
  body.wakeUp();
}
