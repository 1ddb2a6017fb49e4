import type { PerspectiveCamera, Vector3 } from 'three';

/** Where a camera stands and what it sees. */
export interface ViewPose {
  readonly position: Vector3;
  readonly look: Vector3;
  readonly up: Vector3;
  /** Vertical, degrees. */
  fov: number;
}

export type ShotPhase = 'idle' | 'flight' | 'impact' | 'return' | 'cascade' | 'cascade-impact';

export interface CameraPose extends ViewPose {
  near: number;
  far: number;
  phase: ShotPhase;
  following: true;
  shotId: string;
  /** The cargo that is followed in place of the shell. */
  targetId?: string;
}

export function copyPose({ position, look, up, fov }: Readonly<ViewPose>): ViewPose {
  return { position: position.clone(), look: look.clone(), up: up.clone(), fov };
}

export function standCamera(camera: PerspectiveCamera, pose: Pick<ViewPose, 'position' | 'look' | 'up'>): void {
  camera.position.copy(pose.position);
  camera.up.copy(pose.up);
  camera.lookAt(pose.look);
}
