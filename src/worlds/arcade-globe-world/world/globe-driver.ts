import { Vector3 } from 'three';
import type { SoilState } from '../../../engine/contracts/korvant-game';
import { countDownReload, easeRecoil, GroundExposure, showTornBelts, turnWheels } from '../../../engine/library';
import { levelled } from '../../../math/attitude';
import { type PlanetGun, surfaceFrame, type TankOnSphere } from '../../planet-trajectory';
import type { GlobeHost, GroundReading } from './collaborators';

export interface GlobeDriverParts extends Pick<GlobeHost, 'ctx' | 'physics'> {
  tank: TankOnSphere;
  gun: PlanetGun;
}

const STANDSTILL = { throttle: 0, steer: 0, brake: true };
const FLOOD = { source: 'environment', ammo: { id: 'flood' } } as const;

const up = new Vector3();
const motion = new Vector3();
const carried = new Vector3();
const nose = new Vector3();

/** The player's tank on the globe: its controls, what the ground does to it, and its model. */
export class GlobeDriver {
  readonly soil: SoilState & { grip: number } = {
    name: 'ЗЕМЛЯ',
    grip: 1,
    depth: 0,
    water: 0,
    mud: 0,
    stalled: 0,
    flood: 0,
  };
  /** Driven so far, m. */
  distance = 0;
  private controls = STANDSTILL;
  private readonly exposure = new GroundExposure();
  private readonly lastPosition = new Vector3();

  constructor(private readonly parts: GlobeDriverParts) {
    parts.physics.rootPosition(this.lastPosition);
  }

  countDown(dt: number): void {
    const { player, factors } = this.parts.ctx;
    countDownReload(player, dt / factors().reload);
    easeRecoil(player, dt);
    player.rapidT = Math.max(0, player.rapidT - dt);
    player.shieldT = Math.max(0, player.shieldT - dt);
    player.doubleT = Math.max(0, player.doubleT - dt);
  }

  /** A tank that is not in its driver's hands brakes. */
  readControls(isDriven: boolean): void {
    this.controls = isDriven ? this.parts.ctx.drive() : STANDSTILL;
  }

  /** Under the helicopter the tank is not flooded. */
  feelGround(dt: number, ground: GroundReading, isCarried: boolean): void {
    const { ctx, physics } = this.parts;
    const { player, spec } = ctx;
    const { soil } = this;
    const { immersion, drag = 0 } = ground;
    Object.assign(soil, ground).depth = immersion;
    const felt = this.exposure.update(dt, soil, Math.abs(player.sp), this.controls.throttle, spec.mud);
    Object.assign(soil, felt);
    physics.surfaceGrip = felt.grip;
    physics.liquidDepth = immersion;
    physics.moduleFactors = ctx.factors();
    physics.trackHealth = ctx.tracks();
    if (felt.damage > 0 && player.alive && !isCarried) ctx.damage(felt.damage, 'ЗАТОПЛЕНИЕ', FLOOD);
    if (drag > 0 && physics.vehicle.wheelInfos.some(isOnGround)) this.holdBack(drag);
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

  /** Turns the standing tank on the spot. */
  face(forward: Vector3): void {
    const { physics } = this.parts;
    const { tank } = physics;
    const { x, y, z, w } = surfaceFrame(physics.normalTerrain(tank.position), forward).quaternion;
    for (const turn of [tank.quaternion, tank.previousQuaternion, tank.interpolatedQuaternion, tank.initQuaternion]) {
      turn.set(x, y, z, w);
    }
    tank.updateInertiaWorld(true);
    tank.aabbNeedsUpdate = true;
  }

  /** Low gear off, brake on. */
  halt(reason: string): void {
    this.parts.physics.cancelCrawl(reason);
    this.parts.physics.drive(0, 0, true);
  }

  /** `drag` in 1/s, against the motion along the ground. */
  private holdBack(drag: number): void {
    const { physics } = this.parts;
    const { force, mass, velocity, position } = physics.tank;
    levelled(motion.copy(velocity), physics.upAt(position, up)).multiplyScalar(mass * drag);
    force.set(force.x - motion.x, force.y - motion.y, force.z - motion.z);
  }
}

function isOnGround({ isInContact }: { isInContact: boolean }): boolean {
  return isInContact;
}
