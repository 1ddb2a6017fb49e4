import { type Body, Vec3, type World } from 'cannon-es';
import type { RecoveryClock } from '../../contracts/tank-physics';
import { RecoveryCharge } from './recovery-charge';
import { limitGuardedVelocity } from './recovery-drive';
import { noRecovery, type RecoveryHost } from './recovery-host';

const FASTEST_RECOVERY = 9; // m/s

/** The speed in low gear of a tank with that top speed, m/s. */
export function recoveryLimitOf(topSpeed: number): number {
  return Math.min(FASTEST_RECOVERY, 0.6 * topSpeed);
}

/** A world with the player's chassis in it, flat or spherical, and that chassis' low gear. */
export abstract class LowGearWorld implements RecoveryHost {
  tank?: Body;
  /** Mass (kg) and inertia outside the low gear. */
  normalTankMass = 0;
  normalTankInertia = new Vec3();

  driveThrottle = 0;
  driveBrake = false;
  steerInput = 0;

  lowGear = false;
  crawlContact = false;
  crawlSlope = 0;
  /** Travel between worlds replaces it: read it anew at each use. */
  recoveryCharge: RecoveryClock = new RecoveryCharge();
  recoveryLimit = FASTEST_RECOVERY;
  recovery = noRecovery();
  private isCrawlRequested = false;
  protected readonly guardVelocity = (): void => limitGuardedVelocity(this);

  constructor(readonly world: World) {
    // Before the vehicle subscribes, so that the guard acts first in every step.
    world.addEventListener('preStep', this.guardVelocity);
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

  /** A new chassis begins out of low gear; the charge stays as it is. */
  protected takeChassis(tank: Body, topSpeed: number): void {
    this.tank = tank;
    this.normalTankMass = tank.mass;
    this.normalTankInertia = tank.inertia.clone();
    this.isCrawlRequested = false;
    this.lowGear = false;
    this.crawlContact = false;
    this.crawlSlope = 0;
    this.recoveryLimit = recoveryLimitOf(topSpeed);
    this.recovery = noRecovery();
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
      // cannon-es has just taken the inertia from the bounds of the hull as it is turned now.
      normalTankInertia.scale(mass / normalTankMass, tank.inertia);
      const { x, y, z } = tank.inertia;
      const free = tank.fixedRotation ? 0 : 1;
      tank.invInertia.set(x > 0 ? free / x : 0, y > 0 ? free / y : 0, z > 0 ? free / z : 0);
      tank.updateInertiaWorld(true);
    }
    tank.updateSolveMassProperties();
  }
}
