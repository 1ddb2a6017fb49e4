import { type PerspectiveCamera, Vector3 } from 'three';
import type { InputState, ViewState } from '../../../contracts/control-state';
import type { RunFlags } from '../../../contracts/run-state';
import type { CameraObstacles } from '../../../contracts/tank-physics';
import { clearCameraArm } from '../../../rendering/cameras/camera-arm';
import type { ShotOrbit } from '../../../rendering/cameras/shot-orbit';
import { followWanted } from '../../control/input-state';
import type { FrameState } from '../frame-state';

interface ShellCameraParts {
  camera: PerspectiveCamera;
  frame: FrameState;
  input: InputState;
  view: ViewState;
  run: RunFlags;
  physics: CameraObstacles;
  orbit: ShotOrbit;
  /** Rounds in flight on the flat map. */
  rounds: readonly object[];
}

/** The camera may come this close to a round, m. */
const SHORTEST_ARM = 0.25;
/** After an impact the camera looks a little above the ground, m. */
const IMPACT_RISE = 1.3;
/** What lies so near an impact is what the player came to see: eaves and falling walls must not draw the camera in, m. */
const WRECKAGE = 7;

const subject = new Vector3();
const lookAt = new Vector3();
const pivot = new Vector3();

/** Flies with the player's own round and frames where it struck. */
export class ShellCamera {
  constructor(private readonly parts: ShellCameraParts) {}

  /** One step of play: the view of an impact ends after a moment. */
  age(dt: number): void {
    const { view } = this.parts;
    if (!view.impactFollow) return;
    view.impactFollow.time -= dt;
    if (view.impactFollow.time <= 0) view.impactFollow = undefined;
  }

  /** Takes the camera over where the player wants it and there is something to see; `lag` as for the drawn tank. */
  update(dt: number, lag: number): void {
    const { camera, frame, input, view, run, physics, orbit, rounds } = this.parts;
    const { followedShell, impactFollow } = view;
    const shell = followedShell && rounds.includes(followedShell) ? followedShell : undefined;
    view.following = !run.paused && followWanted(input, view) && (shell ?? impactFollow) !== undefined;
    if (!view.following) return;
    if (shell) {
      subject.copy(shell.p).addScaledVector(shell.v, -lag);
      orbit.update(dt, { manual: input.pointerLocked });
      orbit.position(subject, shell.v, camera.position, dt);
      lookAt.copy(subject);
      pivot.copy(subject);
    } else if (impactFollow) {
      subject.copy(impactFollow.position);
      orbit.impactPosition(subject, impactFollow.direction, impactFollow.R, dt, camera.position);
      lookAt.copy(subject);
      lookAt.y += IMPACT_RISE;
      pivot.subVectors(camera.position, lookAt);
      pivot.setLength(Math.min(WRECKAGE, pivot.length() - SHORTEST_ARM)).add(lookAt);
      if (physics.cameraPointClear?.(pivot) === false) pivot.copy(lookAt);
    }
    clearCameraArm(physics, pivot, camera.position, SHORTEST_ARM);
    orbit.capture(subject, camera.position, dt);
    frame.cameraLookTarget.copy(lookAt);
  }
}
