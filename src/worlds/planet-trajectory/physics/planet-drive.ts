import { type Body, Vec3 } from 'cannon-es';
import { Vector3 } from 'three';
import { DRIVE, healthOf, recoveryLimitOf, STANDSTILL, sideOf } from '../../../engine/library';
import { levelled } from '../../../math/attitude';
import { clamp } from '../../../math/scalars';
import { liquidDrag } from '../geography/water-readings';
import { hullForward, hullUp } from './hull-axes';
import type { PlanetPhysics } from './planet-physics';
import type { PlanetVehicle } from './planet-vehicle';

/** How eagerly each wheel closes the gap to the wanted speed (1/s), and how many times the usual push it has for that. */
const GEARS = { high: { eagerness: 0.6, strength: 1 }, low: { eagerness: 1.8, strength: 2.8 } };
/** A bend may ask this share of what presses the tank onto the ground. */
const SIDE_SHARE = 0.62;
const DEAD_ZONE = 0.01;
const LEAST_GRIP = 0.2;

const forward = new Vec3();
const up = new Vec3();
const radial = new Vector3();
const normal = new Vector3();
const motion = new Vector3();

/** Turns the controls into each wheel's push and brake for this step, and lets water drag. */
export function drivePlanetTank(physics: PlanetPhysics, vehicle: PlanetVehicle): void {
  const { chassisBody: tank, wheelInfos: wheels } = vehicle;
  const { spec, moduleFactors, crawlRequested } = physics;
  const { throttle, steer, brake } = physics.recoveryTime > 0 ? STANDSTILL : physics.controls;
  const running = physics.supportVelocity(motion).negate().add(tank.velocity).dot(hullForward(tank, forward));
  const turning = tank.angularVelocity.dot(hullUp(tank, up));
  physics.upAt(tank.position, radial);
  physics.normalTerrain(tank.position, normal);

  physics.lowGear = crawlRequested;
  physics.recoveryLimit = recoveryLimitOf(spec.speed);
  physics.crawlContact = vehicle.wheelsInContact() > 0;
  physics.crawlSlope = Math.acos(clamp(normal.dot(up), -1, 1));

  const share = 1 - Math.exp(-physics.fixedDt / DRIVE.steerTime);
  physics.steerInput += (steer - physics.steerInput) * share;
  if (Math.abs(physics.steerInput) < 0.001) physics.steerInput = 0;
  const pressed = fieldLoad(physics, tank);
  if (!vehicle.hasRun) physics.supportLoadAcceleration = pressed;
  else
    physics.supportLoadAcceleration += (physics.trackNormalLoad / tank.mass - physics.supportLoadAcceleration) * share;

  const { yaw } = DRIVE;
  const speed = Math.abs(running);
  const steering = clamp(moduleFactors.turn ?? 1, 0, 1);
  const wantedYaw = brake
    ? 0
    : (physics.steerInput * spec.turn * steering * yaw.rate) / (1 + yaw.lossWithSpeed * speed);
  const mostYaw = (Math.min(pressed, physics.supportLoadAcceleration) * SIDE_SHARE) / speed;
  physics.commandYaw = speed > 1 ? clamp(wantedYaw, -mostYaw, mostYaw) : wantedYaw;

  const engine = clamp(moduleFactors.drive ?? 1, 0, 1);
  const grip = clamp(physics.surfaceGrip, LEAST_GRIP, 1);
  const weight = tank.mass / DRIVE.usualMass;
  const gear = crawlRequested ? GEARS.low : GEARS.high;
  const isCoasting = Math.abs(throttle) < DEAD_ZONE;
  const wantedSpeed = throttle * (crawlRequested ? physics.recoveryLimit : spec.speed) * engine;
  const most = DRIVE.push * weight * gear.strength * engine;
  const push = brake || isCoasting ? 0 : clamp((wantedSpeed - running) * tank.mass * gear.eagerness, -most, most);
  const turn =
    clamp((physics.commandYaw - turning) * yaw.gain, -yaw.hardest, yaw.hardest) * DRIVE.turnPush * weight * steering;
  const braking = brake ? DRIVE.brake.sphere : isCoasting && Math.abs(steer) < DEAD_ZONE ? DRIVE.idleBrake : 0;
  for (const wheel of wheels) {
    // The sign is that of cannon-es, whose engine force points backwards.
    wheel.engineForce = -(push - turn * sideOf(wheel)) * grip * healthOf(physics, wheel);
    wheel.brake = braking * weight;
  }

  const drag = tank.mass * liquidDrag(physics.liquidDepth);
  if (drag === 0) return;
  const { x, y, z } = levelled(motion.copy(tank.velocity), radial);
  tank.force.set(tank.force.x - x * drag, tank.force.y - y * drag, tank.force.z - z * drag);
}

/** What presses the tank onto the slope, less what curving over the planet takes of it, m/s². */
function fieldLoad({ mu, center }: PlanetPhysics, tank: Body): number {
  const distance = center.distanceTo(tank.position);
  const curving = levelled(motion.copy(tank.velocity), radial).lengthSq() / distance;
  return Math.max(0, (mu / (distance * distance)) * radial.dot(normal) - curving);
}
