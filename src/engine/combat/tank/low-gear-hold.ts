import { Vec3, type WheelInfo } from 'cannon-es';
import { GRAVITY } from '../../../math/ballistics';
import { clamp } from '../../../math/scalars';
import type { DrivableWorld } from './drivable-world';
import { healthOf } from './track-health';
import { isSupportBody, turnOnto } from './traction-assists';

/** m/s on level ground. */
export const CRAWL_SPEED = 1.8;
/** Degrees. */
export const MAX_CRAWL_SLOPE = 85;
/** Half a degree of grace, so that exactly the steepest slope still holds. */
const FLATTEST_NORMAL = Math.cos(((MAX_CRAWL_SLOPE + 0.5) * Math.PI) / 180);

const up = new Vec3();
const forward = new Vec3();
const kept = new Vec3();
const push = new Vec3();
const lever = new Vec3();
const turn = new Vec3();

/** What holds a tank in low gear on steep ground. */
export interface CrawlSupport {
  normal: Vec3;
  /** Those that stand on ground it can hold on to. */
  wheels: WheelInfo[];
}

/** Whether the driver lets the tank stand. */
export function isStandingStill({ driveBrake, driveThrottle, steerInput }: DrivableWorld): boolean {
  return driveBrake || (driveThrottle === 0 && Math.abs(steerInput) < 0.001);
}

/** Finds what the wheels can hold on to; the support is kept on the host and reused. */
export function probeCrawlSupport(host: DrivableWorld): CrawlSupport | undefined {
  const { tank, vehicle } = host;
  if (!tank || !vehicle) return undefined;
  const support = host.crawlSupport ?? { normal: new Vec3(), wheels: [] };
  support.normal.setZero();
  support.wheels.length = 0;
  up.set(0, 1, 0);
  tank.quaternion.vmult(up, up);
  for (const wheel of vehicle.wheelInfos) {
    const { body, hitNormalWorld } = wheel.raycastResult;
    if (!wheel.isInContact || !isSupportBody(body, tank)) continue;
    if (hitNormalWorld.y < FLATTEST_NORMAL || hitNormalWorld.dot(up) <= 0.25) continue;
    support.normal.vadd(hitNormalWorld, support.normal);
    support.wheels.push(wheel);
  }
  if (support.normal.lengthSquared() < 0.01) return undefined;
  support.normal.normalize();
  return support;
}

/** Presses the tank onto its slope and keeps its nose; false when its tracks or the ground can't hold it. */
export function applyCrawlSupport(host: DrivableWorld, { normal, wheels }: CrawlSupport): boolean {
  const { tank } = host;
  const [left = 1, right = 1] = host.trackHealth ?? [];
  const health = clamp((left + right) / 2, 0, 1);
  const grip = clamp(host.grip, 0, 1);
  if (!tank || health === 0 || grip < 0.05) return false;
  const adhesion = tank.mass * GRAVITY * 1.6 * health * grip * Math.min(1, wheels.length / 2);
  tank.force.addScaledVector(-adhesion, normal, tank.force);
  turnOnto(tank, normal, 30, 9, 25);
  if (!host.trackAsymmetry && wheels.length >= 2) holdHeading(host, normal);
  host.crawlContact = true;
  host.crawlSlope = (Math.acos(clamp(normal.y, -1, 1)) * 180) / Math.PI;
  return true;
}

function holdHeading(host: DrivableWorld, normal: Vec3): void {
  const { tank, steerInput, trackYaw } = host;
  if (!tank) return;
  forward.set(0, 0, 1);
  tank.quaternion.vmult(forward, forward);
  flatten(forward, normal);
  if (!host.crawlHeading || Math.abs(steerInput) > 0.03) host.crawlHeading = forward.clone();
  kept.copy(host.crawlHeading);
  flatten(kept, normal);
  const error = forward.cross(kept, push).dot(normal);
  const { mass } = tank;
  const turning = (trackYaw - tank.angularVelocity.dot(normal)) * mass * 18 + error * mass * 35;
  tank.torque.addScaledVector(clamp(turning, -12 * mass, 12 * mass), normal, tank.torque);
}

function flatten(direction: Vec3, normal: Vec3): void {
  direction.addScaledVector(-direction.dot(normal), normal, direction);
  direction.normalize();
}

/** The impulse along the track of one wheel that holds on, N·s. */
export function crawlTrackImpulse(
  host: DrivableWorld,
  wheel: WheelInfo,
  direction: Vec3,
  relativeVelocity: Vec3,
  point: Vec3,
  dt: number,
  normal: Vec3,
): number {
  const { tank, trackYaw, driveThrottle, driveBrake, grip } = host;
  if (!tank) return 0;
  const health = clamp(healthOf(host, wheel), 0, 1);
  point.vsub(tank.position, lever);
  normal.scale(trackYaw, turn).cross(lever, turn);
  const running = driveThrottle * CRAWL_SPEED * (0.65 + 0.35 * normal.y) * health + turn.dot(direction);
  const wanted = driveBrake ? 0 : running;
  const share = isStandingStill(host) ? 1 : 1 - Math.exp(-dt / 0.12);
  const slip = ((wanted - relativeVelocity.dot(direction)) * tank.mass * share) / 4;
  const weight = (-tank.force.dot(direction) * dt) / 4;
  const most = tank.mass * GRAVITY * 0.9 * dt * grip;
  return clamp((weight + slip) * health, -most, most);
}
