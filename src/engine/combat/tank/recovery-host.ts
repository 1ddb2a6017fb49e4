import type { Body, Heightfield, Vec3, World } from 'cannon-es';
import type { HeightAt } from '../../contracts/ground-queries';

/** What the ground does to a tank, as the drive and the recovery read it. */
export interface Soil {
  grip?: number;
  /** Horizontal drag per second. */
  drag?: number;
  /** Depth of water or mud, m. */
  depth?: number;
}

/** The ground under the chassis. */
export interface RecoverySurface {
  /** Away from the pull of the place. */
  up: Vec3;
  normal: Vec3;
  /** Height of the chassis' centre over the ground along `up`, m. */
  gap: number;
}

/** How a spherical world lets the recovery read its ground. */
export interface RecoveryAdapter {
  /** The driver's steering. */
  steer(): number;
  isTerrainBody(body: Body): boolean;
  /** Whether a point clears the ground. */
  terrainClear(point: Vec3): boolean;
  extraHullClear?(): boolean;
  surface(): RecoverySurface;
  /** The way along the ground after turning about up. */
  forward(surface: RecoverySurface, turnRate: number, dt: number): Vec3;
}

/** Where the escape of a stuck tank stands. */
interface RecoveryState {
  /** The recovery carries the chassis. */
  active: boolean;
  /** The chassis passes through things for now. */
  phase: boolean;
  /** Low gear has ended inside an obstacle; the tank drives on until its hull is clear. */
  finishing: boolean;
  /** The chassis overlaps something and is solid again: it must not be flung out. */
  contactGuard: boolean;
  /** Whether the chassis was solid before. */
  originalResponse: boolean;
  /** Seconds spent finishing. */
  exitTime: number;
  /** Radians about up; spherical worlds keep a record of their own here. */
  heading: unknown;
  /** +1 or −1: which way the tank drove last. */
  lastDirection: number;
  /** m/s wanted. */
  speed: number;
  soil: Soil;
}

export function noRecovery(): RecoveryState {
  return {
    active: false,
    phase: false,
    finishing: false,
    contactGuard: false,
    originalResponse: true,
    exitTime: 0,
    heading: undefined,
    lastDirection: 1,
    speed: 0,
    soil: {},
  };
}

/** The physics that owns the chassis, as the recovery sees it; flat or round. */
export interface RecoveryHost {
  readonly tank?: Body;
  readonly world: World;
  readonly ground?: Body;
  readonly groundShape?: Heightfield;
  readonly driveThrottle: number;
  readonly driveBrake: boolean;
  readonly steerInput: number;
  readonly crawlRequested: boolean;
  /** m/s */
  readonly recoveryLimit: number;
  /** Height of the ground at a place, where the world knows better than the field. */
  readonly recoveryHeight?: HeightAt;
  readonly recoveryAdapter?: RecoveryAdapter;
  /** Keeps the tank on the map. */
  readonly boundary?: RecoveryBoundary;
  readonly recovery: RecoveryState;
  /** The low gear holds or carries the tank in this step. */
  crawlContact: boolean;
  /** Degrees. */
  crawlSlope: number;
}

/** The edge of the map slows a tank in recovery; it changes the velocity in place and returns it. */
export interface RecoveryBoundary {
  limitRecovery(position: Vec3, velocity: Vec3): Vec3;
}
