import { Vector3 } from 'three';
import type { ViewState } from '../../contracts/control-state';

/** Every world is stepped by this much, s. */
export const FIXED_STEP = 1 / 60;

/** Where the frame loop stands; changes of world begin it anew. */
export interface FrameState {
  /** Time that was not stepped yet, s. */
  stepBacklog: number;
  /** Time of the frame that is being drawn, s. */
  frameDelta: number;
  /** The chase camera has a place to move on from; else it jumps to where it should be. */
  chaseCameraReady: boolean;
  /** What the camera looks at. */
  readonly cameraLookTarget: Vector3;
  /** A fixed camera, set for inspection. */
  cameraOverride?: { position: Vector3; target: Vector3 };
  /** Nothing steps, for inspection. */
  simulationFrozen: boolean;
}

export function createFrameState(): FrameState {
  return {
    stepBacklog: 0,
    frameDelta: FIXED_STEP,
    chaseCameraReady: false,
    cameraLookTarget: new Vector3(),
    simulationFrozen: false,
  };
}

/** The next frame shows another place: nothing is owed to the last one. */
export function restartFrame(frame: FrameState, view: ViewState): void {
  frame.stepBacklog = 0;
  frame.chaseCameraReady = false;
  view.aimDirty = true;
  // Only the flat map's camera uses it up: what blasts elsewhere have stored would be let go on the return.
  view.shake = 0;
}
