import { Quaternion, Vector3 } from 'three';
import { aimDirection } from '../../math/ballistics';
import type { TankRig } from './tank-rig';

const direction = new Vector3();
const intoRig = new Quaternion();

/** Turns turret and gun so that the barrel points at a yaw and an elevation of the world, however the hull stands. */
export function aimTurret(rig: Pick<TankRig, 'g' | 'turret' | 'pivot'>, yaw: number, elevation: number): void {
  pointBarrel(rig, aimDirection(yaw, elevation, direction));
}

/** The same for a direction of the world. */
export function pointBarrel(rig: Pick<TankRig, 'g' | 'turret' | 'pivot'>, along: Vector3): void {
  rig.g.getWorldQuaternion(intoRig).invert();
  const { x, y, z } = direction.copy(along).applyQuaternion(intoRig);
  rig.turret.rotation.set(0, Math.atan2(x, z), 0);
  rig.pivot.rotation.set(-Math.atan2(y, Math.hypot(x, z)), 0, 0);
}
