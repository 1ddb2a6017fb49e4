import { Vector3 } from 'three';
import type { SphericalWorldContext } from '../../../engine/contracts/world-context';
import { countDownReload, easeRecoil, STANDSTILL, showTornBelts, turnWheels } from '../../../engine/library';
import type { PlanetPhysics } from '../physics/planet-physics';
import type { WithTank } from '../physics/with-tank';
import type { PlanetGun } from './planet-gun';
import type { TankOnSphere } from './tank-on-sphere';

export interface SphereDriverParts {
  ctx: Pick<SphericalWorldContext, 'player' | 'drive' | 'factors' | 'tracks' | 'repairCombat' | 'repairTracks'>;
  physics: WithTank<PlanetPhysics>;
  tank: TankOnSphere;
  gun: PlanetGun;
}

const motion = new Vector3();
const carried = new Vector3();
const nose = new Vector3();

/** The player's tank on a sphere, in the order of a step: timers, controls, ground, physics, model. */
export class SphereDriver<Parts extends SphereDriverParts = SphereDriverParts> {
  /** Driven so far, m. */
  distance = 0;
  protected controls = STANDSTILL;
  private readonly lastPosition = new Vector3();

  constructor(protected readonly parts: Parts) {
    parts.physics.rootPosition(this.lastPosition);
  }

  countDown(dt: number): void {
    const { player, factors } = this.parts.ctx;
    countDownReload(player, dt / factors().reload);
    easeRecoil(player, dt);
  }

  /** A tank that is not in its driver's hands brakes. */
  readControls(isDriven: boolean): void {
    this.controls = isDriven ? this.parts.ctx.drive() : STANDSTILL;
  }

  /** Tells the drive of ground and damage, and lets the crew repair. `immersion` in m. */
  standOn(dt: number, grip: number, immersion: number): void {
    const { ctx, physics } = this.parts;
    physics.surfaceGrip = grip;
    physics.liquidDepth = immersion;
    physics.moduleFactors = ctx.factors();
    physics.trackHealth = ctx.tracks();
    ctx.repairCombat(dt, physics, immersion);
    ctx.repairTracks(dt, physics, immersion);
  }

  stepPhysics(dt: number): void {
    this.parts.physics.step(dt, this.controls);
  }

  /** Model and gun take over the chassis's pose. */
  syncTank(): void {
    this.parts.tank.syncTank();
    this.parts.gun.aimGun(nose);
  }

  /** After the physics step. */
  follow(dt: number): void {
    const { ctx, physics } = this.parts;
    const { player } = ctx;
    this.syncTank();
    this.distance += this.lastPosition.distanceTo(player.pos);
    this.lastPosition.copy(player.pos);
    // On a moving deck the wheels stand still.
    motion.subVectors(physics.tank.velocity, physics.supportVelocity(carried));
    turnWheels(player, dt, motion.dot(nose.set(0, 0, 1).applyQuaternion(physics.tank.quaternion)));
    showTornBelts(player.t, ctx.tracks());
  }

  /** A jump is no way driven. */
  jumped(): void {
    this.syncTank();
    this.lastPosition.copy(this.parts.ctx.player.pos);
  }

  /** Low gear off, brake on. */
  halt(reason: string): void {
    this.parts.physics.cancelCrawl(reason);
    this.parts.physics.drive(0, 0, true);
  }
}
