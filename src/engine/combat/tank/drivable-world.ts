import { Body, type Heightfield, Vec3, type World } from 'cannon-es';
import { GRAVITY } from '../../../math/ballistics';
import { clamp } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';
import type { HeightAt } from '../../contracts/ground-queries';
import type { RecoveryClock } from '../../contracts/tank-physics';
import { RecoveryCharge } from './recovery-charge';
import { limitGuardedVelocity, updateRecoveryPhase } from './recovery-drive';
import { noRecovery, type RecoveryBoundary, type Soil } from './recovery-host';
import { addWheels, createChassis, ROOT_OFFSET } from './tank-chassis';
import { type CrawlSupport, healthOf, sideOf, type TankBuild, type TankHost, type TrackHealth } from './tank-host';
import { TrackedVehicle } from './track-model';

/** The tank that the engine's figures are made for; forces grow with the mass, so that all tanks drive alike. */
const USUAL: Required<TankBuild> = { mass: 5500, speed: 15.5, width: 1, length: 1 };
const FASTEST_RECOVERY = 9; // m/s
/** N per wheel, for the usual mass. */
const PUSH = 8000;
const TURN_PUSH = 9500;
const BRAKE = 12000;
const IDLE_BRAKE = 8000;
/** A ruined track drags. */
const TRACK_DRAG = 900;

const forward = new Vec3();
const up = new Vec3();
const point = new Vec3();

/** A flat world in which the player drives a tank. */
export abstract class DrivableWorld implements TankHost {
  abstract readonly ground: Body;
  abstract readonly groundShape: Heightfield;

  tank?: Body;
  vehicle?: TrackedVehicle;
  tankSpec?: TankBuild;
  /** Mass (kg) and inertia outside the low gear. */
  normalTankMass = 0;
  normalTankInertia = new Vec3();
  trackHealth?: TrackHealth;
  boundary?: RecoveryBoundary;

  driveThrottle = 0;
  driveBrake = false;
  steerInput = 0;
  /** The steering as it is shown. */
  steering = 0;
  trackYaw = 0;
  trackAsymmetry = false;
  grip = 1;

  lowGear = false;
  crawlContact = false;
  crawlSlope = 0;
  crawlSupport?: CrawlSupport;
  crawlHeading?: Vec3;
  recoveryCharge: RecoveryClock = new RecoveryCharge();
  recoveryLimit = FASTEST_RECOVERY;
  recoveryHeight?: HeightAt;
  recovery = noRecovery();
  private isCrawlRequested = false;

  constructor(readonly world: World) {
    // Before the vehicle subscribes, so that the guard acts first in every step.
    world.addEventListener('preStep', () => limitGuardedVelocity(this));
  }

  /** Puts the player's chassis into the world; `root` is where the tank's model stands. */
  createTank(root: Point3, build: TankBuild = USUAL): Body {
    if (this.tank) this.setCrawl(false);
    this.vehicle?.removeFromWorld(this.world);
    this.tankSpec = build;
    this.normalTankMass = build.mass;
    this.grip = 1;
    this.steerInput = 0;
    this.isCrawlRequested = false;
    this.lowGear = false;
    this.crawlContact = false;
    this.crawlSlope = 0;
    this.recoveryCharge = new RecoveryCharge();
    this.recoveryLimit = recoveryLimitOf(build.speed || USUAL.speed);
    this.recoveryHeight = undefined;
    this.recovery = noRecovery();

    const tank = createChassis(build);
    this.normalTankInertia = tank.inertia.clone();
    tank.position.set(root.x, root.y + ROOT_OFFSET, root.z);
    this.tank = tank;
    this.vehicle = new TrackedVehicle(this, tank);
    addWheels(this.vehicle, build);
    this.vehicle.addToWorld(this.world);
    return tank;
  }

  get crawlRequested(): boolean {
    return this.isCrawlRequested;
  }

  set crawlRequested(on: boolean) {
    this.setCrawl(on);
  }

  get recoveryActive(): boolean {
    return this.recovery.active;
  }

  get recoverySpeed(): number {
    return this.recovery.speed;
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
    this.steerInput += (steer - this.steerInput) * (1 - Math.exp(-dt / 0.08));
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

    const weight = tank.mass / USUAL.mass;
    const fastest = this.lowGear ? this.recoveryLimit : speed;
    const isFastEnough = Math.abs(running) > fastest && running * throttle > 0;
    const push = isFastEnough ? 0 : this.driveThrottle * PUSH * weight;
    const braking = brake ? BRAKE : hasInput ? 0 : IDLE_BRAKE;
    for (const wheel of vehicle.wheelInfos) {
      const health = healthOf(this, wheel);
      wheel.engineForce = -(push - turn * sideOf(wheel) * TURN_PUSH * weight) * health;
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

  /** Asks for the low gear or lets go of it; returns the request after the call. */
  setCrawl(on: boolean): boolean {
    if (on && !this.isCrawlRequested && (this.recovery.finishing || !this.recoveryCharge.start())) return false;
    if (!on) this.recoveryCharge.stop();
    this.isCrawlRequested = on;
    this.lowGear = on;
    this.applyMass();
    return on;
  }

  /** For a tank that lost its turret. */
  setNormalTankMass(mass: number): void {
    if (!this.tank || !Number.isFinite(mass) || mass <= 0) throw new Error('Invalid chassis mass');
    this.normalTankInertia.scale(mass / this.normalTankMass, this.normalTankInertia);
    this.normalTankMass = mass;
    this.applyMass();
  }

  /** The low gear's clock, once per fixed step. */
  protected stepRecoveryCharge(dt: number): void {
    if (!this.tank || !this.recoveryCharge.update(dt)) return;
    this.setCrawl(false);
    updateRecoveryPhase(this, this.recovery.soil);
  }

  /** In low gear the tank weighs a third. */
  private applyMass(): void {
    const { tank, normalTankMass, normalTankInertia } = this;
    if (!tank) return;
    tank.wakeUp();
    const mass = this.isCrawlRequested ? normalTankMass / 3 : normalTankMass;
    if (tank.mass !== mass) {
      tank.mass = mass;
      tank.updateMassProperties();
      // The engine has just taken the inertia from the bounds of the hull as it is turned now.
      normalTankInertia.scale(mass / normalTankMass, tank.inertia);
      const { x, y, z } = tank.inertia;
      const free = tank.fixedRotation ? 0 : 1;
      tank.invInertia.set(x > 0 ? free / x : 0, y > 0 ? free / y : 0, z > 0 ? free / z : 0);
      tank.updateInertiaWorld(true);
    }
    tank.updateSolveMassProperties();
  }

  /** How hard the tracks work against each other, −1.3..1.3. */
  private turnCommand(tank: Body, running: number, isLopsided: boolean): number {
    up.set(0, 1, 0);
    tank.quaternion.vmult(up, up);
    const turning = tank.angularVelocity.dot(up);
    const wanted = this.driveBrake ? 0 : (this.steerInput * 1.4) / (1 + 0.11 * Math.abs(running));
    this.trackYaw = isLopsided ? 0 : wanted;
    if (isLopsided) return this.steerInput;
    if (Math.abs(wanted) < 0.001 && Math.abs(turning) < 0.03) return 0;
    return clamp((wanted - turning) * 8, -1.3, 1.3);
  }
}

function recoveryLimitOf(topSpeed: number): number {
  return Math.min(FASTEST_RECOVERY, 0.6 * topSpeed);
}
