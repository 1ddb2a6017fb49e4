import type { LineSegments, Object3D, PerspectiveCamera, Scene, Vector3 } from 'three';
import type { RoundSpec } from '../../catalogues/round-spec';
import type { SceneRenderer } from './engine-host';
import type { LaserState } from './korvant-game';

export type LayerName = 'surface' | 'lower' | 'cell' | 'planet' | 'globe' | 'loading';
export type FurtherLayer = Exclude<LayerName, 'surface' | 'loading'>;

/** What the layer manager needs of a further world. */
export interface SubWorld {
  readonly scene: Scene;
  enter(options?: { resume?: boolean }): unknown;
  leave(options?: { suspend?: boolean; transfer?: boolean }): void;
  step(dt: number): void;
  /** The frame shows the world as it stood `lag` seconds before its last step. */
  render(renderer: SceneRenderer, camera: PerspectiveCamera, lag: number): void;
}

/** One shot of the gun as it leaves the muzzle. */
export interface ShotLaunch {
  round: RoundSpec;
  /** Unit vector of the barrel. */
  direction: Vector3;
  origin: Vector3;
  /** m/s, with the tank's own motion in it. */
  velocity: Vector3;
}

/** The laser of one world; charge and cooldown follow the player from one to the next. */
export interface LaserControl {
  phase: string;
  /** Seconds until it can be charged again. */
  cooldown: number;
  /** Shots so far, and its own clock in s. */
  pulses: number;
  time: number;
  setHeld(held: boolean): boolean;
  cancel(reason?: string): boolean;
  update(dt: number): void;
  state(): LaserState;
}

/** The camera that flies with the player's round. */
export interface ShotView {
  readonly following?: boolean;
  drag(dx: number, dy: number): void;
  /** The sign of a wheel turn. */
  zoom(step: number): void;
  cycle(): void;
  state(): Record<string, unknown>;
}

/** A carried tank under a helicopter. */
export interface AirliftControl {
  readonly active: boolean;
  /** The player has taken over the gun. */
  userAimed: boolean;
  /** False when there is nothing to land. */
  land(): boolean;
  /** Ends the flight at once. */
  stow(): void;
  state?(): Record<string, unknown> | null;
}

/** What brings the tank out of the underworld. */
export interface HelicopterCarrier {
  /** The tank hangs 7.85 m under its origin. */
  heli: Object3D;
  rotor: Object3D;
  tailRotor: Object3D;
  /** Four segments, eight points. */
  cables: LineSegments;
  /** rad */
  heading: number;
}

/** What a further world tells the HUD at each of its updates. */
export interface WorldHudReport {
  enemies?: number;
  /** Shown in place of the layer's title. */
  wave?: string;
  [detail: string]: unknown;
}
