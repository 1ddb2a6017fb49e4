import { Vector3 } from 'three';
import type { SphericalWorldContext } from '../../../engine/contracts/world-context';
import { STANDSTILL, type TankCrew, TankUpkeep } from '../../../engine/library';
import type { PlanetPhysics } from '../physics/planet-physics';
import type { WithTank } from '../physics/with-tank';
import type { PlanetGun } from './planet-gun';
import type { TankOnSphere } from './tank-on-sphere';

export interface SphereDriverParts {
  ctx: TankCrew & Pick<SphericalWorldContext, 'drive' | 'spec'>;
  physics: WithTank<PlanetPhysics>;
  tank: TankOnSphere;
  gun: PlanetGun;
}

const motion = new Vector3();
const carried = new Vector3();
const nose = new Vector3();

/** The player's tank on a sphere, in the order of a step: controls, ground, physics, model. */
export class SphereDriver<Parts extends SphereDriverParts = SphereDriverParts> {
  /** Driven so far, m. */
  distance = 0;
  protected controls = STANDSTILL;
  private readonly lastPosition = new Vector3();
  private readonly upkeep: TankUpkeep;

  constructor(protected readonly parts: Parts) {
    this.upkeep = new TankUpkeep(parts.ctx);
    parts.physics.rootPosition(this.lastPosition);
  }

  /** A tank that is not in its driver's hands brakes. */
  readControls(isDriven: boolean): void {
    this.controls = isDriven ? this.parts.ctx.drive() : STANDSTILL;
  }

  /** Tells the drive of ground, paint and damage, and lets the crew repair. `immersion` in m. */
  standOn(dt: number, grip: number, immersion: number): void {
    const { ctx, physics } = this.parts;
    physics.surfaceGrip = grip;
    physics.liquidDepth = immersion;
    physics.moduleFactors = ctx.factors();
    // The paint may have changed since the tank was built.
    physics.spec.speed = ctx.spec.speed;
    physics.spec.turn = ctx.spec.turn;
    this.upkeep.tendTracks(dt, physics, immersion);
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
    const { physics } = this.parts;
    const { player } = this.parts.ctx;
    this.syncTank();
    this.distance += this.lastPosition.distanceTo(player.pos);
    this.lastPosition.copy(player.pos);
    // On a moving deck the wheels stand still.
    motion.subVectors(physics.tank.velocity, physics.supportVelocity(carried));
    this.upkeep.update(dt, motion.dot(nose.set(0, 0, 1).applyQuaternion(physics.tank.quaternion)));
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
