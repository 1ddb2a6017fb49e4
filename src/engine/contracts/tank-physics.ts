import type { Body, World } from 'cannon-es';
import type { Vector3 } from 'three';
import type { Point3 } from '../../math/vectors';

/** The low gear's clock: it runs for some seconds and then has to recover. */
export interface RecoveryClock {
  remaining: number;
  cooldown: number;
  active: boolean;
  /** False while it recovers. */
  start(): boolean;
  stop(): void;
  /** True once, when the run ends. */
  update(dt: number): boolean;
  state(): { remaining: number; cooldown: number; duration: number };
}

/** How a camera asks a world for room. */
export interface CameraObstacles {
  /** The free share 0..1 of a segment. */
  cameraFraction(from: Point3, to: Point3): number;
  cameraPointClear?(point: Point3): boolean;
}

/** The physics of the world that the tank is in, as controls, travel and reports use it. */
export interface TankPhysics {
  readonly world: World;
  readonly tank?: Body;
  steerInput: number;
  /** The turn that the tracks give the hull, rad/s. */
  trackYaw: number;
  readonly crawlRequested: boolean;
  recoveryCharge: RecoveryClock;
  readonly lowGear: boolean;
  readonly crawlContact: boolean;
  readonly crawlSlope?: number;
  readonly recoveryActive: boolean;
  /** m/s */
  readonly recoverySpeed?: number;
  readonly recoveryLimit: number;
  /** kg */
  readonly normalTankMass: number;
  /** One step of the tracks: -1..1 each. */
  drive(throttle: number, steer: number, brake?: boolean): void;
  /** Returns the request after the call. */
  setCrawl(on: boolean): boolean;
  cancelCrawl?(reason: string): void;
  /** Pulls the tank along; false without ground under the tracks. */
  winch(direction: Point3): boolean;
  /** Away from the centre, on a spherical world. */
  upAt?(point: Point3, out?: Vector3): Vector3;
}
