import { Vector3 } from 'three';
import type { RoundSpec } from '../../../catalogues/round-spec';
import { aimTurret } from '../../../models/tanks/aim-turret';
import type { TankRig } from '../../../models/tanks/tank-rig';
import type { ShotLaunch } from '../../contracts/sub-world';

interface LaunchOptions {
  /** World yaw and elevation of the gun, rad. */
  yaw: number;
  elevation: number;
  /** 0..1 */
  recoil: number;
  round: RoundSpec;
  /** Where the round leaves for; along the barrel when absent. */
  direction?: () => Vector3;
}

/** How far the gun slides back, m. */
export const RECOIL_WAY = 1.5;

/** Points a tank's gun and gives the round as it leaves the muzzle; the tank's own motion is not in it. */
export function launchFromMuzzle(
  rig: Pick<TankRig, 'g' | 'turret' | 'pivot' | 'recoil' | 'muzzleTip'>,
  { yaw, elevation, recoil, round, direction }: LaunchOptions,
): ShotLaunch {
  aimTurret(rig, yaw, elevation);
  rig.recoil.position.z = -RECOIL_WAY * recoil;
  rig.g.updateWorldMatrix(true, true);
  const along = direction?.().clone() ?? new Vector3(0, 0, 1).transformDirection(rig.pivot.matrixWorld);
  return {
    round,
    direction: along,
    origin: rig.muzzleTip.getWorldPosition(new Vector3()),
    velocity: along.clone().multiplyScalar(round.velocity),
  };
}
