import type { LineSegments, Object3D, PerspectiveCamera, Scene, Vector3 } from 'three';
import type { RoundSpec } from '../../catalogues/round-spec';
import type { Point3, Triple } from '../../math/vectors';
import type { SceneRenderer } from './engine-host';
import type { ContactHit, GameEntity } from './game-entity';
import type { LaserState, ReplayState } from './korvant-game';
import type { TankHitResult } from './tank-hit';
import type { TankPhysics } from './tank-physics';

export type LayerName = 'surface' | 'lower' | 'cell' | 'planet' | 'globe' | 'loading';
export type FurtherLayer = Exclude<LayerName, 'surface' | 'loading'>;

/** What the layer manager needs of a further world. */
export interface SubWorld {
  enter(options?: { resume?: boolean }): unknown;
  leave(options?: { suspend?: boolean; transfer?: boolean }): void;
  step(dt: number): void;
  render(renderer: SceneRenderer, camera: PerspectiveCamera): void;
  readonly scene: Scene;
  readonly replay?: { readonly active: boolean };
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

/** A planet seen from afar. */
export interface WorldAtlas {
  readonly active: boolean;
  drag(dx: number, dy: number): void;
  zoom(step: number): void;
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
  state?(): Record<string, unknown>;
}

/** What the player's gun points at on a spherical world. */
export interface WorldSight {
  point?: Triple | null;
  kind?: string;
  targetId?: string;
}

/** Everything that the engine may ask of a further world; each world has the part of it that it needs. */
export interface FurtherWorld extends SubWorld {
  readonly physics: TankPhysics;
  readonly laser?: LaserControl;
  readonly shotCamera?: ShotView;
  /** The tank's ground reading. */
  readonly soil?: Record<string, unknown>;
  readonly debris?: { readonly length: number };
  readonly creatures?: readonly { readonly alive: boolean }[];
  readonly enemies?: { readonly entities: readonly { readonly alive: boolean }[] };

  fire(heavy: boolean): unknown;
  destroyPlayer(): void;
  recover(): boolean;
  combatHitFeedback(hit: TankHitResult): void;
  /** Draws the whole minimap, `size` pixels wide. */
  drawMini(context: CanvasRenderingContext2D, size: number): void;
  state(): Record<string, unknown>;

  /** Spherical worlds: their own gun, cameras and map. */
  launch?(heavy: boolean): ShotLaunch;
  holdLaser?(held: boolean): void;
  cycleCamera?(): void;
  readonly atlas?: WorldAtlas;
  toggleAtlas?(): void;
  updateAtlasHud?(): void;
  followChanged?(on: boolean): void;
  aimChanged?(): void;
  aimGun?(): void;
  sight?(): WorldSight | undefined;
  readonly preview?: unknown;
  readonly performanceProfile?: { readonly renderFps: number };
  /** m */
  readonly radius?: number;

  /** The cell planet. */
  presetOrbit?(): void;
  interact?(): void;
  readonly sky?: { readonly ready: Promise<unknown> };

  /** The globe. */
  readonly ready?: Promise<unknown>;
  readonly weapons?: { warmup(renderer: SceneRenderer, camera: PerspectiveCamera): Promise<unknown> | undefined };
  readonly airlift?: AirliftControl;
  readonly combatRuntime?: {
    /** A way down is open. */
    readonly gateway?: unknown;
    returnFromLower(carrier?: HelicopterCarrier): void;
    actionAvailable(event: string): boolean;
    action(event: string, label: string): unknown;
  };
  readonly activities?: { observeStory(dt: number, layer: LayerName, lower?: FurtherWorld): void };
  openReplay?(): boolean;
  closeReplay?(): void;
  seekReplay?(fraction: number): ReplayState;
  replayState?(): ReplayState;

  /** Flat further worlds. */
  cameraMode?: number;
  readonly grid?: { readonly width: number; readonly depth: number };
  height?(x: number, z: number): number;
  targets?(): GameEntity[];
  contact?(from: Vector3, to: Vector3, options?: object, list?: readonly GameEntity[]): ContactHit | undefined;
  /** Page clock in ms of the last trajectory preview, written by the engine. */
  lastArcTime?: number;

  /** The underworld. */
  readonly flight?: unknown;
  readonly working?: { readonly claimed: boolean; readonly depot: Point3 };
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
