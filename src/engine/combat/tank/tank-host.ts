import type { RaycastVehicle, Vec3, WheelInfo } from 'cannon-es';
import type { RecoveryHost } from './recovery-host';

/** Health 0..1 of the track on the −x side of the hull and of the one on the +x side. */
export type TrackHealth = readonly [number, number];

/** What holds a tank in low gear on steep ground. */
export interface CrawlSupport {
  normal: Vec3;
  /** Those that stand on ground it can hold on to. */
  wheels: WheelInfo[];
}

/** What a tank's size and speed are read from. */
export interface TankBuild {
  /** kg */
  mass: number;
  /** m/s */
  speed: number;
  /** Factors on the hull and the wheel base; 0 and absent count as 1. */
  width?: number;
  length?: number;
}

/** The physics of a flat world, as the tank's own steps see it. */
export interface TankHost extends RecoveryHost {
  readonly vehicle?: RaycastVehicle;
  readonly tankSpec?: TankBuild;
  readonly trackHealth?: TrackHealth;
  driveThrottle: number;
  driveBrake: boolean;
  steerInput: number;
  /** The turn that is asked for, rad/s. */
  trackYaw: number;
  /** One track is worse than the other, and the driver gives input. */
  trackAsymmetry: boolean;
  /** Of the ground, 1 on firm soil. */
  grip: number;
  crawlSupport?: CrawlSupport;
  /** The way that the low gear keeps the nose, in the plane of the ground. */
  crawlHeading?: Vec3;
}

/** 1 for the wheels at positive x, −1 for the others. */
export function sideOf(wheel: WheelInfo): 1 | -1 {
  return wheel.chassisConnectionPointLocal.x > 0 ? 1 : -1;
}

export function healthOf({ trackHealth }: Pick<TankHost, 'trackHealth'>, wheel: WheelInfo): number {
  return trackHealth?.[sideOf(wheel) > 0 ? 1 : 0] ?? 1;
}
