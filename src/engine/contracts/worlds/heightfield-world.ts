import type { PerspectiveCamera, Vector3 } from 'three';
import type { SceneRenderer } from '../engine-host';
import type { ContactHit, GameEntity } from '../game-entity';
import type { CameraObstacles, TankPhysics } from '../tank-physics';
import type { FurtherWorld } from './further-world';

/** The map that a world was entered from: a mission pays once for each. */
export interface MissionOrigin {
  readonly seed: number;
  readonly world: { readonly id: string };
}

/** The cell world and the underworld: the tank stands on a height grid, and the engine aims for it. */
export interface HeightfieldWorld extends FurtherWorld {
  readonly ctx: FurtherWorld['ctx'] & MissionOrigin;
  readonly physics: TankPhysics & CameraObstacles;
  /** m */
  readonly grid: { readonly width: number; readonly depth: number };
  /** Page clock in ms of the last trajectory preview, written by the engine. */
  lastArcTime: number;
  /** False makes the camera jump to its place instead of easing there. */
  cameraReady: boolean;

  /** Compiles its shaders while "loading" still shows. */
  warmup(renderer: SceneRenderer, camera: PerspectiveCamera): Promise<unknown> | undefined;
  height(x: number, z: number): number;
  targets(): readonly GameEntity[];
  contact(from: Vector3, to: Vector3, shot?: object, list?: readonly GameEntity[]): ContactHit | undefined;
  /** Takes the player's record and model to where the tank's body is. */
  syncTank(): void;
}
