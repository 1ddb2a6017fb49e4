import type { Object3D } from 'three';

/** The predicted path of the next round, and the mark on the screen; both follow the player into flat worlds. */
export interface AimDisplay {
  /** The dotted path, and the rings where it ends. */
  readonly aimArc: Object3D;
  readonly aimRing: Object3D;
  /** Whole metres to the predicted impact; 0 when there is none. */
  readonly aimRange: number;
  updateAimPreview(): void;
  updateCrosshair(): void;
}

export function showAim({ aimArc, aimRing }: AimDisplay, shown: boolean): void {
  aimArc.visible = aimRing.visible = shown;
}
