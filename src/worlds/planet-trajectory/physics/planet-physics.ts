import { type Body, Vec3 } from 'cannon-es';
import { Vector3 } from 'three';
import type { DriveControls } from '../../../engine/contracts/control-state';
import type { ModuleFactors } from '../../../engine/contracts/tank-hit';
import type { TankPhysics } from '../../../engine/contracts/tank-physics';
import {
  createChassis,
  DRIVE,
  LowGearWorld,
  limitGuardedVelocity,
  PhysicsWorld,
  type RecoveryAdapter,
  ROOT_OFFSET,
  recoveryLimitOf,
  resetRecovery,
  type TrackHealth,
  updateRecoveryPhase,
} from '../../../engine/library';
import { UP } from '../../../math/axes';
import { clamp } from '../../../math/scalars';
import { copyPoint, type Point3 } from '../../../math/vectors';
import type { TankRig } from '../../../models/tanks/tank-rig';
import { isGroundBody, PlanetBroadphase } from '../colliders/planet-broadphase';
import { TerrainColliders } from '../colliders/terrain-colliders';
import { PULLED, radialGravity } from '../flight/central-field';
import { type AdvanceOptions, ROUND_RADIUS, type TargetContact } from '../flight/flight-field';
import { type LaunchOptions, PlanetRounds, type RoundHooks, type RoundsHost } from '../flight/planet-rounds';
import type { ProjectileState, RoundRecord } from '../flight/round-record';
import { surfaceFrame } from '../ground/frames';
import type { GroundContact, PlanetGround } from '../ground/planet-ground';
import { hullUp } from './hull-axes';
import type { PlanetPhysicsOptions, PlanetTankSpec, TankStart } from './physics-options';
import { describePhysics, type PlanetPhysicsState } from './physics-state';
import { drivePlanetTank } from './planet-drive';
import { PlanetVehicle } from './planet-vehicle';
import { planetRecoveryAdapter } from './recovery-adapter';
import { RIGHTING, turnUpright } from './righting';

const USUAL_TANK: PlanetTankSpec = { mass: DRIVE.usualMass, speed: 15.5, width: 1, length: 1, turn: 1 };
const USUAL_CONTACT = { friction: 0.5, restitution: 0 };
const SOLVER_PASSES = 12;
/** One call simulates no more than this; the rest is dropped, s. */
const LONGEST_STEP = 0.25;
/** The tank's patches are never coarser, on a compact planet; m. */
const VEHICLE_STEP = 1.5;
/** A new tank is dropped from this height, m. */
const DROP = 0.12;
/** The chassis meets all but the small rubble, which leaves its group out. */
const CHASSIS_FILTER = { collisionFilterGroup: 2, collisionFilterMask: -1 };
const NO_SOIL = {};

const pull = new Vec3();
const axis = new Vec3();
const normal = new Vector3();

/**
 * The physics of a spherical world: bodies in a central field on streamed ground, the player's tank, and the rounds.
 * `Contact` is what the world's rounds meet. The globe's physics extends it, so the constructor calls nothing that a subclass would override.
 */
export class PlanetPhysics<Contact extends TargetContact = TargetContact>
  extends LowGearWorld
  implements TankPhysics, RoundsHost
{
  readonly terrain: PlanetGround;
  readonly terrainColliders: TerrainColliders;
  readonly radius: number;
  readonly center: Vector3;
  readonly surfaceGravity: number;
  /** Strength of the central field, m³/s². */
  readonly mu: number;
  readonly fixedDt: number;
  readonly rootOffset = ROOT_OFFSET;
  /** Time simulated, and time handed in that is still too short for a step, s. */
  elapsed = 0;
  stepRemainder = 0;

  spec: PlanetTankSpec;
  vehicle?: PlanetVehicle;
  soleLocalY = 0;
  recoveryAdapter?: RecoveryAdapter;
  lastCrawlCancel?: string;
  readonly controls: DriveControls = { throttle: 0, steer: 0, brake: true };
  /** The turn that the drive asks for, rad/s. */
  commandYaw = 0;
  /** The smoothed load on the tracks for each kg, m/s². */
  supportLoadAcceleration = 0;

  /** Righting: seconds left, the time before which no new one starts, and how many there have been. */
  recoveryTime = 0;
  recoveryUntil = -10;
  recoveryAttempts = 0;

  /** The world writes these between steps. The depth is that of the water round the tank, m. */
  surfaceGrip = 1;
  liquidDepth = 0;
  moduleFactors: Partial<ModuleFactors> = {};
  trackHealth: TrackHealth = [1, 1];
  environmentAcceleration?: RoundHooks['environmentAcceleration'];
  projectileContact?: RoundHooks<Contact>['projectileContact'];
  onProjectileContact?: RoundHooks<Contact>['onProjectileContact'];

  /** Runs before the contacts are found, so that the solver sees gravity. */
  readonly forceSubsystem = {
    update: (): void => {
      this.applyExternalAcceleration();
      this.prepareCrawlStep();
    },
  };
  private readonly rounds = new PlanetRounds(this);
  readonly projectiles = this.rounds.projectiles;
  readonly events = this.rounds.events;

  constructor(options: PlanetPhysicsOptions) {
    const { terrain, surfaceGravity = 9.81, terrainStep, terrainMaxStep, vehicleTerrainStep = VEHICLE_STEP } = options;
    super(
      new PhysicsWorld({
        gravity: new Vec3(),
        frictionGravity: new Vec3(0, -surfaceGravity, 0),
        allowSleep: false,
        iterations: SOLVER_PASSES,
        broadphase: new PlanetBroadphase(),
      }),
    );
    const { world } = this;
    this.terrain = terrain;
    this.radius = options.radius ?? terrain.radius;
    this.center = new Vector3().copy(options.center ?? terrain.center);
    this.surfaceGravity = surfaceGravity;
    this.mu = surfaceGravity * this.radius ** 2;
    this.fixedDt = options.fixedDt ?? 1 / 120;
    this.spec = { ...USUAL_TANK, ...options.spec };
    this.recoveryLimit = recoveryLimitOf(this.spec.speed);
    Object.assign(world.defaultContactMaterial, USUAL_CONTACT);
    this.terrainColliders = new TerrainColliders(world, terrain, {
      step: terrainStep,
      maxStep: terrainMaxStep,
      vehicleStep: terrain.compact ? Math.min(VEHICLE_STEP, vehicleTerrainStep) : vehicleTerrainStep,
    });
    world.subsystems.push(this.forceSubsystem);
    // Before the vehicle subscribes: its tracks act on what the drive has just decided.
    world.addEventListener('preStep', this.beforeMotion);
    world.addEventListener('postStep', this.afterMotion);
    if (options.tank ?? true) this.createTank(options);
  }

  get trackYaw(): number {
    return this.commandYaw;
  }

  set trackYaw(rate: number) {
    this.commandYaw = rate;
  }

  /** N, of the last step. */
  get trackNormalLoad(): number {
    return this.vehicle?.tracks.normalLoad ?? 0;
  }

  get trackSoleLoad(): number {
    return this.vehicle?.tracks.soleLoad ?? 0;
  }

  get trackContactCount(): number {
    return this.vehicle?.tracks.contactCount ?? 0;
  }

  get nextId(): number {
    return this.rounds.nextId;
  }

  /** Puts a new tank on the ground, in place of the old one. */
  createTank({ normal: towards = UP, forward, spec }: TankStart = {}): Body {
    this.removeTank('recreated');
    this.spec = { ...this.spec, ...spec };
    const { soleLocalY = 0, solePoints = [] } = this.spec;
    this.soleLocalY = Number.isFinite(soleLocalY) ? soleLocalY : 0;

    const tank = Object.assign(createChassis(this.spec), CHASSIS_FILTER);
    tank.cellPlayerVehicle = true;
    tank.cellTerrainSolePoints = solePoints.map(([x, y, z]) => new Vec3(x, y - ROOT_OFFSET, z));
    const foot = this.surfacePoint(towards);
    const { up, quaternion } = surfaceFrame(this.normalTerrain(foot), forward);
    copyPoint(foot.addScaledVector(up, ROOT_OFFSET + DROP), tank.position);
    tank.quaternion.set(quaternion.x, quaternion.y, quaternion.z, quaternion.w);
    tank.updateInertiaWorld(true);

    this.takeChassis(tank, this.spec.speed);
    this.recoveryAdapter = planetRecoveryAdapter(this, tank);
    this.vehicle = new PlanetVehicle(this, tank);
    this.vehicle.addToWorld(this.world);
    this.terrainColliders.ensure(this.world.bodies);
    return tank;
  }

  /** Advances in whole steps of `fixedDt`; a time that is not positive and finite does nothing. */
  step(dt: number, controls?: Readonly<Partial<DriveControls>> | null): void {
    if (!Number.isFinite(dt) || dt <= 0) return;
    if (controls) this.drive(controls.throttle, controls.steer, controls.brake);
    const { world, fixedDt } = this;
    const time = Math.min(dt, LONGEST_STEP);
    this.terrainColliders.ensure(world.bodies, time);
    this.stepRemainder += time;
    while (this.stepRemainder + 1e-12 >= fixedDt) {
      world.step(fixedDt);
      this.stepRemainder = Math.max(0, this.stepRemainder - fixedDt);
    }
  }

  drive(throttle = 0, steer = 0, brake = false): void {
    this.controls.throttle = clamp(throttle || 0, -1, 1);
    this.controls.steer = clamp(steer || 0, -1, 1);
    this.controls.brake = brake;
  }

  /** Ends the low gear and its escape at once. */
  cancelCrawl(reason = 'cancel'): false {
    this.setCrawl(false);
    resetRecovery(this);
    this.lastCrawlCancel = reason;
    return false;
  }

  /** Begins to turn the tank back onto its tracks; false while it moves, or too soon after the last time. */
  recover(): boolean {
    if (!this.tank || this.tank.velocity.length() > RIGHTING.fastest || this.elapsed < this.recoveryUntil) return false;
    this.recoveryTime = RIGHTING.duration;
    this.recoveryUntil = this.elapsed + RIGHTING.interval;
    this.recoveryAttempts++;
    return true;
  }

  /** On a sphere the winch rights the tank, whatever the direction. */
  winch(_direction?: Point3): boolean {
    return this.recover();
  }

  beginRecovery(): boolean {
    return this.recover();
  }

  recoveryState() {
    return {
      active: this.recoveryTime > 0,
      timeRemaining: this.recoveryTime,
      cooldown: Math.max(0, this.recoveryUntil - this.elapsed),
      attempts: this.recoveryAttempts,
    };
  }

  upAt(point: Readonly<Point3>, out = new Vector3()): Vector3 {
    return out.subVectors(point, this.center).normalize();
  }

  normalTerrain(point: Readonly<Point3>, out = new Vector3()): Vector3 {
    return this.terrain.normalAt(this.upAt(point, out), out);
  }

  /** Of a ball's underside above the ground, m. */
  groundDistance(point: Readonly<Point3>, radius = 0): number {
    return this.terrain.signedDistance(point, radius);
  }

  groundContact(a: Readonly<Point3>, b: Readonly<Point3>, radius = ROUND_RADIUS): GroundContact | null {
    return this.terrain.segmentContact(a, b, radius);
  }

  surfacePoint(direction: Readonly<Point3>, offset = 0, out = new Vector3()): Vector3 {
    return this.terrain.surfacePoint(direction, offset, out);
  }

  isTerrainBody(body: Body | null | undefined): boolean {
    return !!body && isGroundBody(body);
  }

  /** Where the tank's model stands; the centre while there is no tank. */
  rootPosition(out = new Vector3()): Vector3 {
    const { tank } = this;
    return tank ? out.copy(tank.position).addScaledVector(hullUp(tank, axis), -ROOT_OFFSET) : out.copy(this.center);
  }

  syncTank({ g }: Pick<TankRig, 'g'>): void {
    if (!this.tank) return;
    const { x, y, z, w } = this.tank.quaternion;
    this.rootPosition(g.position);
    g.quaternion.set(x, y, z, w);
    g.updateMatrixWorld(true);
  }

  /** The mean velocity of what the wheels stand on. */
  supportVelocity(out = new Vector3()): Vector3 {
    return this.vehicle?.supportVelocity(out) ?? out.set(0, 0, 0);
  }

  applyExternalAcceleration(): void {
    const { bodies } = this.world;
    for (let index = 0; index < bodies.length; index++) {
      const body = bodies[index]!;
      const { mass, force, position, velocity } = body;
      if (mass <= 0) continue;
      force.addScaledVector(mass, radialGravity(position, this.mu, this.center, pull), force);
      const kind = body === this.tank ? PULLED.tank : PULLED.debris;
      const extra = this.environmentAcceleration?.(position, velocity, this.elapsed, kind);
      if (extra) force.addScaledVector(mass, copyPoint(extra, pull), force);
    }
  }

  prepareCrawlStep(): void {
    if (!this.tank) return;
    if (this.recoveryCharge.update(this.fixedDt)) this.setCrawl(false);
    const isRighting = this.recoveryTime > 0;
    this.driveThrottle = isRighting ? 0 : this.controls.throttle;
    this.driveBrake = isRighting || this.controls.brake;
    updateRecoveryPhase(this, NO_SOIL);
    limitGuardedVelocity(this);
  }

  applyDrive(): void {
    if (this.vehicle) drivePlanetTank(this, this.vehicle);
  }

  applyRecovery(): void {
    const { tank } = this;
    if (!tank || this.recoveryTime <= 0) return;
    const stands = turnUpright(tank, this.normalTerrain(tank.position, normal));
    this.recoveryTime = stands ? 0 : Math.max(0, this.recoveryTime - this.fixedDt);
  }

  trackFriction(dt: number): void {
    this.vehicle?.updateFriction(dt);
  }

  launch(position: Readonly<Point3>, velocity: Readonly<Point3>, options?: LaunchOptions): RoundRecord {
    return this.rounds.launch(position, velocity, options);
  }

  advance<P extends Point3>(position: P, velocity: Point3, dt: number, options?: Readonly<AdvanceOptions>): P {
    return this.rounds.advance(position, velocity, dt, options);
  }

  stepRounds(dt: number, time?: number): void {
    this.rounds.stepRounds(dt, time);
  }

  stepProjectileClock(): void {
    this.rounds.stepProjectileClock();
  }

  projectileState(round: RoundRecord): ProjectileState {
    return this.rounds.projectileState(round);
  }

  state(): PlanetPhysicsState {
    return describePhysics(this);
  }

  dispose(): void {
    const { world } = this;
    this.removeTank('disposed');
    this.terrainColliders.dispose();
    world.subsystems = world.subsystems.filter((subsystem) => subsystem !== this.forceSubsystem);
    world.removeEventListener('preStep', this.guardVelocity);
    world.removeEventListener('preStep', this.beforeMotion);
    world.removeEventListener('postStep', this.afterMotion);
    for (const body of [...world.bodies]) world.removeBody(body);
  }

  private removeTank(reason: string): void {
    if (!this.vehicle) return;
    this.cancelCrawl(reason);
    this.vehicle.removeFromWorld(this.world);
  }

  private readonly beforeMotion = (): void => {
    this.elapsed += this.fixedDt;
    this.applyDrive();
    this.applyRecovery();
  };

  private readonly afterMotion = (): void => this.stepProjectileClock();
}
