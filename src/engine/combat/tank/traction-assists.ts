import { Body, RaycastResult, Vec3, type WheelInfo } from 'cannon-es';
import { clamp } from '../../../math/scalars';
import { pointVelocity } from '../../physics/queries/point-velocity';
import type { DrivableWorld } from './drivable-world';

export interface GroundUpOptions {
  body: Body;
  wheels: readonly WheelInfo[];
  /** Away from the pull of the place. */
  groundUp?: Vec3;
  isTerrainBody(body: Body): boolean;
  throttle: number;
  brake?: boolean;
  recovering?: boolean;
  /** Only wheels that carry weight count. */
  requireLoaded?: boolean;
}

const VERTICAL = new Vec3(0, 1, 0);
const LIGHTEST_SUPPORT = 0.2; // of the chassis' mass

const up = new Vec3();
const normal = new Vec3();
const torque = new Vec3();
const spin = new Vec3();
const travel = new Vec3();
const level = new Vec3();
const middle = new Vec3();
const above = new Vec3();
const below = new Vec3();
const velocity = new Vec3();
const top = new RaycastResult();
const probe = { skipBackfaces: true };

/** Whether a body is firm enough to carry the tank or to be climbed: light debris is not. */
export function isSupportBody(body: Body | null | undefined, chassis: Body): body is Body {
  if (!body) return false;
  return body.mass === 0 || body.type === Body.KINEMATIC || body.mass >= LIGHTEST_SUPPORT * chassis.mass;
}

/** Turns a driving tank towards the ground that it drives on; returns the torque that it added, a reused vector. */
export function groundUpAssist(options: GroundUpOptions): Vec3 | undefined {
  const { body, wheels, groundUp = VERTICAL, throttle, brake, recovering, requireLoaded } = options;
  if (recovering || brake || Math.abs(throttle) <= 0.1) return undefined;
  let standing = 0;
  normal.setZero();
  for (const wheel of wheels) {
    const { body: ground, hitNormalWorld } = wheel.raycastResult;
    if (!wheel.isInContact || !ground || !options.isTerrainBody(ground)) continue;
    if (hitNormalWorld.dot(groundUp) <= 0.65 || (requireLoaded && wheel.suspensionForce <= 0)) continue;
    normal.vadd(hitNormalWorld, normal);
    standing++;
  }
  if (standing < 2) return undefined;
  normal.normalize();
  body.quaternion.vmult(VERTICAL, up);
  if (up.dot(normal) <= 0.35) return undefined;
  return turnOnto(body, normal, 16, 4.5, 12);
}

/** A torque towards a ground normal, damped, and never more than `most` per kg of the body. */
export function turnOnto(body: Body, ground: Vec3, pull: number, damping: number, most: number): Vec3 {
  const { mass, angularVelocity } = body;
  body.quaternion.vmult(VERTICAL, up);
  up.cross(ground, torque);
  torque.scale(mass * pull, torque);
  angularVelocity.addScaledVector(-angularVelocity.dot(ground), ground, spin);
  torque.addScaledVector(-mass * damping, spin, torque);
  const size = torque.length();
  if (size > mass * most) torque.scale((mass * most) / size, torque);
  body.torque.vadd(torque, body.torque);
  return torque;
}

/** Puts a wheel that meets the face of a step onto the step, if it is low enough and firm. */
export function climbStepAssist(host: DrivableWorld, maxRise = 0.9): void {
  const { tank, vehicle, driveThrottle, driveBrake } = host;
  if (!tank || !vehicle || driveThrottle === 0 || driveBrake) return;
  const { wheelInfos } = vehicle;
  if (!groundPlane(wheelInfos, tank)) return;
  travel.set(0, 0, Math.sign(driveThrottle));
  tank.quaternion.vmult(travel, travel);
  level.set(travel.x, 0, travel.z);
  level.normalize();
  const { collisionResponse } = tank;
  // The rays must not find the hull itself.
  tank.collisionResponse = false;
  try {
    for (const wheel of wheelInfos) if (meetsWall(wheel, tank)) climb(host, wheel, tank, maxRise);
  } finally {
    tank.collisionResponse = collisionResponse;
  }
}

/** The plane through the wheels that stand firmly: `normal` and `middle`. */
function groundPlane(wheels: readonly WheelInfo[], tank: Body): boolean {
  let standing = 0;
  normal.setZero();
  middle.setZero();
  for (const { isInContact, raycastResult } of wheels) {
    const { body, hitNormalWorld, hitPointWorld } = raycastResult;
    if (!isInContact || !isSupportBody(body, tank) || hitNormalWorld.y <= 0.5) continue;
    normal.vadd(hitNormalWorld, normal);
    middle.vadd(hitPointWorld, middle);
    standing++;
  }
  if (standing < 2) return false;
  normal.normalize();
  middle.scale(1 / standing, middle);
  return true;
}

function meetsWall({ isInContact, raycastResult }: WheelInfo, tank: Body): boolean {
  const { body, hitNormalWorld } = raycastResult;
  return isInContact && isSupportBody(body, tank) && hitNormalWorld.y <= 0.15 && hitNormalWorld.dot(travel) <= -0.2;
}

function climb({ world }: DrivableWorld, wheel: WheelInfo, tank: Body, maxRise: number): void {
  const { raycastResult } = wheel;
  raycastResult.hitPointWorld.addScaledVector(0.18, level, above);
  above.y += 1.2;
  below.copy(above);
  below.y -= 2.4;
  if (!world.raycastClosest(above, below, probe, top)) return;
  if (top.body !== raycastResult.body || top.hitNormalWorld.y < 0.65) return;
  top.hitPointWorld.vsub(middle, below);
  const rise = below.dot(normal);
  if (rise <= 0.05 || rise > maxRise) return;

  const { suspensionRestLength, maxSuspensionTravel, directionWorld, chassisConnectionPointWorld, radius } = wheel;
  raycastResult.hitPointWorld.copy(top.hitPointWorld);
  raycastResult.hitNormalWorld.copy(top.hitNormalWorld);
  top.hitPointWorld.vsub(chassisConnectionPointWorld, below);
  raycastResult.distance = Math.max(0.05, below.dot(directionWorld));
  wheel.suspensionLength = clamp(
    raycastResult.distance - radius,
    suspensionRestLength - maxSuspensionTravel,
    suspensionRestLength + maxSuspensionTravel,
  );
  wheel.clippedInvContactDotSuspension = -1 / Math.min(-0.1, top.hitNormalWorld.dot(directionWorld));
  pointVelocity(tank, top.hitPointWorld, velocity);
  wheel.suspensionRelativeVelocity = top.hitNormalWorld.dot(velocity) * wheel.clippedInvContactDotSuspension;
}
