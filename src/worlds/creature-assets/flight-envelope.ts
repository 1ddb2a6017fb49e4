import { Box3, type Object3D } from 'three';
import { getOrMake } from '../../math/maps';

/** The upright cylinder that a flying rig sweeps, in metres from the rig's origin. */
export interface FlightEnvelope {
  readonly radius: number;
  readonly bottom: number;
  readonly top: number;
}

const POSES = 24;
/** Kept free above and below, m. */
const HEADROOM = 1.5;

const envelopeOfWidth = new Map<number, FlightEnvelope>();

/** Measured once for each width, and shared. `poseAt` shows a share of the flying clip. */
export function flightEnvelopeOf(group: Object3D, width: number, poseAt: (share: number) => void): FlightEnvelope {
  return getOrMake(envelopeOfWidth, width, () => {
    const swept = new Box3();
    for (let pose = 0; pose < POSES; pose++) {
      poseAt(pose / POSES);
      swept.expandByObject(group, true);
    }
    poseAt(0);
    const { min, max } = swept;
    const radius = Math.hypot(Math.max(-min.x, max.x), Math.max(-min.z, max.z));
    return { radius, bottom: min.y - HEADROOM, top: max.y + HEADROOM };
  });
}
