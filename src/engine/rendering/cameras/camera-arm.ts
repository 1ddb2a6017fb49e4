import { Vector3 } from 'three';
import type { Point3 } from '../../../math/vectors';
import type { CameraObstacles } from '../../contracts/tank-physics';

interface CameraArm {
  /** The free share 0..1 of the arm as it was wanted, or of the one that replaced it. */
  fraction: number;
  /** The arm had to swing to another side or height. */
  alternative: boolean;
  /** Its length in m; −1 when every place is inside something. */
  arm: number;
}

/** Where else a camera may look from: to the sides first, then from behind the subject. */
const TURNS = [Math.PI / 2, -Math.PI / 2, Math.PI, 0];
const LIFTS = [0, 7, 20]; // m
const SCALES = [1, 2];
/** An arm this free needs no better one. */
const FREE = 0.95;

const up = new Vector3(0, 1, 0);
const offset = new Vector3();
const candidate = new Vector3();
const best = new Vector3();

function isClear(physics: CameraObstacles, point: Point3): boolean {
  return physics.cameraPointClear?.(point) ?? true;
}

/** Moves a wanted camera place to where nothing stands between it and the pivot. */
export function clearCameraArm(physics: CameraObstacles, pivot: Vector3, wanted: Vector3, minimum = 3): CameraArm {
  offset.subVectors(wanted, pivot);
  const fraction = physics.cameraFraction(pivot, wanted);
  const straight = offset.length() * fraction;
  best.copy(pivot).addScaledVector(offset, fraction);
  let bestArm = isClear(physics, best) ? straight : -1;
  if (bestArm < minimum) {
    for (const scale of SCALES) {
      for (const turn of TURNS) {
        for (const lift of LIFTS) {
          candidate.copy(offset).multiplyScalar(scale).applyAxisAngle(up, turn).add(pivot);
          candidate.y += lift;
          const share = physics.cameraFraction(pivot, candidate);
          candidate.sub(pivot).multiplyScalar(share);
          const arm = candidate.length();
          candidate.add(pivot);
          if (!isClear(physics, candidate)) continue;
          if (arm > bestArm) {
            best.copy(candidate);
            bestArm = arm;
          }
          if (bestArm >= minimum && share > FREE) {
            wanted.copy(best);
            return { fraction: share, alternative: true, arm: bestArm };
          }
        }
      }
    }
  }
  wanted.copy(best);
  return { fraction, alternative: bestArm > straight + 0.01, arm: bestArm };
}
