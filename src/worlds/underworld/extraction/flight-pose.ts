import { angleDifference, lerp, smoothRamp } from '../../../math/scalars';
import type { PointXZ } from '../../../math/vectors';

export type FlightPhase = 'lift' | 'traverse' | 'align' | 'shaft';

/** Of the helicopter's reference point: m, and rad. */
export interface FlightPose {
  x: number;
  y: number;
  z: number;
  yaw: number;
  phase: FlightPhase;
  done: boolean;
}

/** The helicopter's reference point while it stands on its pad, and while it crosses the foundry, m. */
export const PAD_HEIGHT = 9.65;
const CRUISE_HEIGHT = 22;
/** Seconds from the hook-up to the end of each part of the flight. */
const TURNED = 3;
const LIFTED = 4;
const CROSSED = 18;
const ALIGNED = 20;
const OUT = 30;

/** Where the helicopter is `t` seconds after it hooked a tank that had this yaw. */
export function helicopterFlightPose(
  t: number,
  dock: PointXZ,
  shaft: PointXZ & { exitY: number },
  yaw: number,
): FlightPose {
  const across = smoothRamp((t - LIFTED) / (CROSSED - LIFTED));
  const climb = (shaft.exitY - CRUISE_HEIGHT) * smoothRamp((t - ALIGNED) / (OUT - ALIGNED));
  const course = Math.atan2(shaft.x - dock.x, shaft.z - dock.z);
  return {
    x: lerp(dock.x, shaft.x, across),
    y: lerp(PAD_HEIGHT, CRUISE_HEIGHT, smoothRamp(t / LIFTED)) + climb,
    z: lerp(dock.z, shaft.z, across),
    yaw: yaw + angleDifference(course, yaw) * smoothRamp(t / TURNED),
    phase: t < LIFTED ? 'lift' : t < CROSSED ? 'traverse' : t < ALIGNED ? 'align' : 'shaft',
    done: t >= OUT,
  };
}
