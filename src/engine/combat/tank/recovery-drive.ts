import { type Body, Vec3 } from 'cannon-es';
import { clamp } from '../../../math/scalars';
import { hullClear, recoverySurface, tankClear } from './hull-clearance';
import type { RecoveryHost, RecoverySurface, Soil } from './recovery-host';

/** Smaller throttle and steering count as none. */
const DEAD_ZONE = 0.001;
/** Height of the chassis' centre over the ground, m; higher while it leaves an obstacle. */
const RIDE_HEIGHT = 1.8;
const EXIT_HEIGHT = 2.4;
const LONGEST_EXIT = 0.75; // s
const HIGHEST_PUSH = 45; // m/s²
const HIGHEST_SPIN_UP = 12; // rad/s²
const GUARDED_SPIN = 2.8; // rad/s

const up = new Vec3();
const forward = new Vec3();
const direction = new Vec3();
const wanted = new Vec3();
const change = new Vec3();
const axis = new Vec3();

/** The share of a gap that is closed within dt when it would take `time` to close by two thirds. */
function closed(dt: number, time: number): number {
  return 1 - Math.exp(-dt / time);
}

/** Decides, once per fixed step, whether the low gear's escape carries the tank. */
export function updateRecoveryPhase(host: RecoveryHost, soil: Soil): void {
  const { recovery, tank, crawlRequested } = host;
  const steer = host.recoveryAdapter ? host.recoveryAdapter.steer() : host.steerInput;
  const hasInput = Math.abs(host.driveThrottle) > DEAD_ZONE || Math.abs(steer) > DEAD_ZONE;
  const isWanted = crawlRequested && !host.driveBrake && hasInput;
  recovery.soil = soil;
  if (recovery.phase && !isWanted && tankClear(host)) leavePhase(host);
  else if (isWanted && !recovery.phase && tank) {
    recovery.originalResponse = tank.collisionResponse;
    recovery.phase = true;
  }
  recovery.finishing = recovery.phase && !crawlRequested;
  recovery.active = isWanted || recovery.phase;
  if (recovery.phase && tank) tank.collisionResponse = false;
  if (!recovery.active) {
    recovery.heading = undefined;
    recovery.speed = 0;
  }
}

/** Carries a stuck tank along the ground, through whatever holds it. False when the tracks have to do the work. */
export function driveRecovery(host: RecoveryHost, dt: number): boolean {
  const { recovery, tank, steerInput } = host;
  if (!recovery.active || !tank) return false;
  if (recovery.finishing && isOut(host, dt)) return false;

  const surface = recoverySurface(host);
  const hasInput = Math.abs(host.driveThrottle) > DEAD_ZONE || Math.abs(steerInput) > DEAD_ZONE;
  const isDriving = !host.driveBrake && (hasInput || recovery.finishing);
  const turnRate = isDriving && !recovery.finishing ? clamp(steerInput, -1.3, 1.3) * 1.4 : 0;
  wantedVelocity(host, tank, surface, isDriving, turnRate, dt);
  pushTowards(tank, closed(dt, isDriving ? 0.08 : 0.04), dt);
  if (isDriving) level(tank, surface.normal, turnRate, dt);
  else tank.angularVelocity.scale(Math.exp(-dt / 0.04), tank.angularVelocity);
  tank.torque.setZero();
  tank.wakeUp();

  recovery.speed = wanted.length();
  host.crawlContact = true;
  host.crawlSlope = (Math.acos(clamp(surface.normal.dot(surface.up), -1, 1)) * 180) / Math.PI;
  return true;
}

/** A hull that is solid again inside an obstacle must creep out of it, not shoot out. */
export function limitGuardedVelocity(host: RecoveryHost): void {
  const { recovery, tank, recoveryLimit } = host;
  if (!recovery.contactGuard || !tank) return;
  // Only the hull counts: soles that rest on the ground would keep the guard up for ever.
  if (hullClear(host)) {
    recovery.contactGuard = false;
    return;
  }
  limit(tank.velocity, recoveryLimit);
  limit(tank.angularVelocity, GUARDED_SPIN);
}

/** Ends any recovery at once: the tank changes worlds or dies. */
export function resetRecovery(host: RecoveryHost): void {
  const { recovery, tank } = host;
  if (!tank) return;
  leavePhase(host);
  recovery.active = false;
  recovery.heading = undefined;
  recovery.speed = 0;
  recovery.contactGuard = !tankClear(host);
  tank.wakeUp();
}

function leavePhase({ recovery, tank }: RecoveryHost): void {
  if (recovery.phase && tank) tank.collisionResponse = recovery.originalResponse;
  recovery.phase = false;
  recovery.finishing = false;
  recovery.exitTime = 0;
}

/** After the low gear has run out: whether the hull came free, or the time for it is over. */
function isOut(host: RecoveryHost, dt: number): boolean {
  const { recovery } = host;
  recovery.exitTime += dt;
  const isClear = tankClear(host);
  if (!isClear && recovery.exitTime < LONGEST_EXIT) return false;
  recovery.contactGuard = !isClear;
  leavePhase(host);
  recovery.active = false;
  return true;
}

/** Along the ground as the driver asks, and up or down to the ride height. */
function wantedVelocity(
  host: RecoveryHost,
  tank: Body,
  surface: RecoverySurface,
  isDriving: boolean,
  turnRate: number,
  dt: number,
): void {
  const { recovery, recoveryLimit } = host;
  const way = host.recoveryAdapter
    ? host.recoveryAdapter.forward(surface, turnRate, dt)
    : wayAlongGround(host, tank, surface.normal, turnRate * dt);
  direction.copy(way);
  const throttle = recovery.finishing ? recovery.lastDirection : host.driveThrottle;
  if (Math.abs(throttle) > DEAD_ZONE) recovery.lastDirection = Math.sign(throttle);
  wanted.setZero();
  if (isDriving) {
    direction.scale(throttle * recoveryLimit, wanted);
    const height = recovery.finishing ? EXIT_HEIGHT : RIDE_HEIGHT;
    const rise = clamp((height - surface.gap) / 0.16, -recoveryLimit, recoveryLimit);
    wanted.addScaledVector(rise, surface.normal, wanted);
    limit(wanted, recoveryLimit);
  }
  host.boundary?.limitRecovery(tank.position, wanted);
}

function wayAlongGround({ recovery }: RecoveryHost, tank: Body, normal: Vec3, turned: number): Vec3 {
  if (typeof recovery.heading !== 'number') {
    forward.set(0, 0, 1);
    tank.quaternion.vmult(forward, forward);
    recovery.heading = Math.atan2(forward.x, forward.z);
  }
  const heading = (recovery.heading as number) + turned;
  recovery.heading = heading;
  const x = Math.sin(heading);
  const z = Math.cos(heading);
  direction.set(x, -(normal.x * x + normal.z * z) / Math.max(0.03, normal.y), z);
  direction.normalize();
  return direction;
}

/** Also cancels what gravity and the other gathered forces would add in this step. */
function pushTowards(tank: Body, share: number, dt: number): void {
  wanted.vsub(tank.velocity, change);
  change.scale(share, change);
  limit(change, HIGHEST_PUSH * dt);
  change.scale(tank.mass, change);
  change.addScaledVector(-dt, tank.force, change);
  tank.applyImpulse(change);
}

/** Turns the hull onto the ground, and with the driver's steering. */
function level(tank: Body, normal: Vec3, turnRate: number, dt: number): void {
  up.set(0, 1, 0);
  tank.quaternion.vmult(up, up);
  up.cross(normal, axis);
  const upright = up.dot(normal);
  const size = axis.lengthSquared();
  // Lying exactly on its roof, the tank rolls over its nose.
  if (upright < -0.98 && size < 0.01) axis.copy(direction);
  if (axis.lengthSquared() > 1e-5) axis.normalize();
  axis.scale(Math.min(2.8, 6 * Math.acos(clamp(upright, -1, 1))), change);
  change.addScaledVector(turnRate, normal, change);
  change.vsub(tank.angularVelocity, change);
  change.scale(closed(dt, 0.08), change);
  limit(change, HIGHEST_SPIN_UP * dt);
  tank.angularVelocity.vadd(change, tank.angularVelocity);
}

function limit(vector: Vec3, most: number): void {
  const length = vector.length();
  if (length > most) vector.scale(most / length, vector);
}
