import { Body, type Heightfield, Vec3 } from 'cannon-es';
import { GRAVITY } from '../../../math/ballistics';
import { clamp } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';
import type { HeightAt } from '../../contracts/ground-queries';
import { DRIVE } from './drive-figures';
import type { CrawlSupport } from './low-gear-hold';
import { LowGearWorld, recoveryLimitOf } from './low-gear-world';
import { RecoveryCharge } from './recovery-charge';
import { updateRecoveryPhase } from './recovery-drive';
import type { RecoveryBoundary, Soil } from './recovery-host';
import { addWheels, createChassis, ROOT_OFFSET, type TankBuild } from './tank-chassis';
import { healthOf, sideOf, type TrackHealth } from './track-health';
import { TrackedVehicle } from './track-model';

const USUAL: Required<TankBuild> = { mass: DRIVE.usualMass, speed: 15.5, width: 1, length: 1 };
/** A ruined track drags, N. */
const TRACK_DRAG = 900;

const forward = new Vec3();
const up = new Vec3();
const point = new Vec3();

/** A flat world in which the player drives a tank. */
export abstract class DrivableWorld extends LowGearWorld {
  abstract readonly ground: Body;
  abstract readonly groundShape: Heightfield;

  vehicle?: TrackedVehicle;
  tankSpec?: TankBuild;
  trackHealth?: TrackHealth;
  boundary?: RecoveryBoundary;

  /** The steering as it is shown. */
  steering = 0;
  /** The turn that is asked for, rad/s. */
  trackYaw = 0;
  /** One track is worse than the other, and the driver gives input. */
  trackAsymmetry = false;
  /** Of the ground, 1 on firm soil. */
  grip = 1;

  crawlSupport?: CrawlSupport;
  /** The way that the low gear keeps the nose, in the plane of the ground. */
  crawlHeading?: Vec3;
  recoveryHeight?: HeightAt;

  /** Puts the player's chassis into the world; `root` is where the tank's model stands. */
  createTank(root: Point3, build: TankBuild = USUAL): Body {
    if (this.tank) this.setCrawl(false);
    this.vehicle?.removeFromWorld(this.world);
    this.tankSpec = build;
    this.grip = 1;
    this.steerInput = 0;
    this.recoveryCharge = new RecoveryCharge();
    this.recoveryHeight = undefined;

    const tank = createChassis(build);
    tank.position.set(root.x, root.y + ROOT_OFFSET, root.z);
    this.takeChassis(tank, build.speed || USUAL.speed);
    this.vehicle = new TrackedVehicle(this, tank);
    addWheels(this.vehicle, build);
    this.vehicle.addToWorld(this.world);
    return tank;
  }

  /** One fixed step of the driver's hands, before the physics step. A positive steer turns the nose towards +x. */
  drive(throttle: number, steer: number, brake = false, soil: Soil = {}, dt = 1 / 60): void {
    const { tank, vehicle } = this;
    if (!tank || !vehicle) return;
    const speed = this.tankSpec?.speed || USUAL.speed;
    const hasInput = throttle !== 0 || steer !== 0;
    this.driveThrottle = clamp(throttle, -1, 1);
    this.driveBrake = brake;
    this.recoveryLimit = recoveryLimitOf(speed);
    this.steerInput += (steer - this.steerInput) * (1 - Math.exp(-dt / DRIVE.steerTime));
    if (Math.abs(this.steerInput) < 0.001) this.steerInput = 0;
    this.steering = this.steerInput;
    const [left = 1, right = 1] = this.trackHealth ?? [];
    const isLopsided = Math.abs(left - right) > 0.05;
    forward.set(0, 0, 1);
    tank.quaternion.vmult(forward, forward);
    const running = tank.velocity.dot(forward);
    const turn = this.turnCommand(tank, running, isLopsided);
    this.grip = soil.grip ?? 1;
    this.lowGear = this.crawlRequested;
    updateRecoveryPhase(this, soil);

    const weight = tank.mass / DRIVE.usualMass;
    const fastest = this.lowGear ? this.recoveryLimit : speed;
    const isFastEnough = Math.abs(running) > fastest && running * throttle > 0;
    const push = isFastEnough ? 0 : this.driveThrottle * DRIVE.push * weight;
    const braking = brake ? DRIVE.brake.flat : hasInput ? 0 : DRIVE.idleBrake;
    for (const wheel of vehicle.wheelInfos) {
      const health = healthOf(this, wheel);
      wheel.engineForce = -(push - turn * sideOf(wheel) * DRIVE.turnPush * weight) * health;
      wheel.brake = (braking + (1 - health) * TRACK_DRAG) * weight;
    }
    this.trackAsymmetry = isLopsided && hasInput;
    if (!soil.drag) return;
    tank.force.x -= tank.velocity.x * tank.mass * soil.drag;
    tank.force.z -= tank.velocity.z * tank.mass * soil.drag;
  }

  /** Lifts a tank whose belly has sunk into the ground while it is stuck. */
  groundAssist(heightAt: HeightAt, throttle: number, stalled = 0): void {
    const { tank, recovery } = this;
    this.recoveryHeight = heightAt;
    if (recovery.active || !tank || throttle === 0 || stalled <= 0.3) return;
    up.set(0, 1, 0);
    tank.quaternion.vmult(up, up);
    if (up.y < 0.45 || !this.hasGroundContact()) return;
    let depth = 0;
    for (let x = -1.7; x < 2; x += 1.7) {
      for (let z = -2.7; z < 3; z += 2.7) {
        point.set(x, -0.67, z);
        tank.pointToWorldFrame(point, point);
        depth = Math.max(depth, heightAt(point.x, point.z) + 0.1 - point.y);
      }
    }
    if (depth === 0) return;
    const weight = tank.mass * GRAVITY;
    tank.force.y += Math.min(weight * 1.15, depth * weight * 2);
    tank.wakeUp();
  }

  /** Whether a track stands on something that can't move. */
  hasGroundContact(): boolean {
    const wheels = this.vehicle?.wheelInfos ?? [];
    return wheels.some(({ raycastResult: { body, hitNormalWorld } }) => {
      return body?.type === Body.STATIC && hitNormalWorld.y > 0.35;
    });
  }

  /** One tug along a level direction, the same hop for every tank; false in the air. */
  winch({ x, z }: Point3): boolean {
    const { tank } = this;
    if (!tank || !this.hasGroundContact()) return false;
    tank.wakeUp();
    tank.applyImpulse(new Vec3(x * 2.1, 1.5, z * 2.1).scale(tank.mass));
    return true;
  }

  /** The low gear's clock, once per fixed step. */
  protected stepRecoveryCharge(dt: number): void {
    if (!this.tank || !this.recoveryCharge.update(dt)) return;
    this.setCrawl(false);
    updateRecoveryPhase(this, this.recovery.soil);
  }

  /** How hard the tracks work against each other, up to the figure's `hardest` to either side. */
  private turnCommand(tank: Body, running: number, isLopsided: boolean): number {
    const { rate, lossWithSpeed, gain, hardest } = DRIVE.yaw;
    up.set(0, 1, 0);
    tank.quaternion.vmult(up, up);
    const turning = tank.angularVelocity.dot(up);
    const wanted = this.driveBrake ? 0 : (this.steerInput * rate) / (1 + lossWithSpeed * Math.abs(running));
    this.trackYaw = isLopsided ? 0 : wanted;
    if (isLopsided) return this.steerInput;
    if (Math.abs(wanted) < 0.001 && Math.abs(turning) < 0.03) return 0;
    return clamp((wanted - turning) * gain, -hardest, hardest);
  }
}
