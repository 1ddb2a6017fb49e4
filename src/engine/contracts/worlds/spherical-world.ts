import type { Vector3 } from 'three';
import type { Triple } from '../../../math/vectors';
import type { TankRig } from '../../../models/tanks/tank-rig';
import type { ShotLaunch } from '../sub-world';
import type { FurtherWorld } from './further-world';

/** A planet seen from afar. */
export interface WorldAtlas {
  readonly active: boolean;
  drag(dx: number, dy: number): void;
  zoom(step: number): void;
}

/** What the player's gun points at on a spherical world. */
export interface WorldSight {
  point?: Triple | null;
  kind?: string;
  targetId?: string | null;
}

/** The globe and the cell planet: each has a gun, cameras and a map of its own. */
export interface SphericalWorld extends FurtherWorld {
  /** m */
  readonly radius: number;
  readonly atlas: WorldAtlas;
  readonly performanceProfile: { readonly renderFps: number };
  /** The prediction of the next shot, as plain data. */
  readonly preview: unknown;
  /** What the camera looks at. */
  readonly cameraLook: Vector3;

  launch(heavy: boolean): ShotLaunch;
  holdLaser(held: boolean): void;
  toggleAtlas(): void;
  updateAtlasHud(): void;
  atlasAction(action: string, value?: unknown): boolean;
  followChanged(on: boolean): void;
  aimChanged(): void;
  aimGun(): void;
  aimAt(point: Triple): boolean;
  /** What the gun will hit; for an eye, only what it can see. */
  sight(eye?: Vector3): WorldSight | undefined;
  /** The enemy tanks that may make remarks, and whether something stands between the camera and one of them. */
  speakers(): readonly { readonly t: TankRig }[];
  hidesSpeaker(from: Vector3, to: Vector3, speaker: object): boolean;
}
