import type { Vector3 } from 'three';

/** What the player holds down, wherever the tank is. */
export interface InputState {
  /** Held keys by their keyboard code. */
  readonly keys: Record<string, boolean>;
  /** The touch stick, −1..1 each, added to the keys. */
  readonly stick: { throttle: number; steer: number };
  /** "mouse" or any other pointer type of the browser. */
  pointerType: string;
  /** The drawing canvas holds the pointer. */
  pointerLocked: boolean;
  /** The player wants the pointer free: Alt is held or an atlas is open. */
  cursorMode: boolean;
  atlasDragging: boolean;
  /** The laser is held through its button. */
  laserButtonHeld: boolean;
}

/** What the shell camera shows after its round has gone. */
interface ImpactFollow {
  position: Vector3;
  direction: Vector3;
  /** m */
  R: number;
  /** Seconds left. */
  time: number;
}

/** How the player looks at the game. */
export interface ViewState {
  /** Index of the chase camera's distance: 0, 1 or 2. */
  cameraMode: number;
  /** The precision view. */
  optics: boolean;
  /** The dotted trajectory is shown. */
  showArc: boolean;
  /** The camera goes with the player's own rounds. */
  followEnabled: boolean;
  /** It does so now. */
  following: boolean;
  /** The first round of the player's last shot on the flat map. */
  followedShell?: { readonly p: Vector3; readonly v: Vector3 };
  impactFollow?: ImpactFollow;
  /** The trajectory must be computed again. */
  aimDirty: boolean;
  /** Page clock in ms until which the player counts as aiming. */
  aimWindowEnd: number;
  /** How far the camera is thrown about, 0..2.6 m. */
  shake: number;
}

/** What the driver is told. */
export interface DriveControls {
  /** −1..1 each; positive steers to the left. */
  throttle: number;
  steer: number;
  brake: boolean;
}
