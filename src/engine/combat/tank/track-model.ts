import { type Body, Vec3, type WheelInfo } from 'cannon-es';
import { GRAVITY } from '../../../math/ballistics';
import { SteadyVehicle } from '../../physics/bodies/steady-vehicle';
import { pointVelocity } from '../../physics/queries/point-velocity';
import type { DrivableWorld } from './drivable-world';
import { DRIVE } from './drive-figures';
import { keepKeel } from './keel';
import { applyCrawlSupport, crawlTrackImpulse, isStandingStill, probeCrawlSupport } from './low-gear-hold';
import { driveRecovery } from './recovery-drive';
import { holdTogether, TrackGrip } from './track-grip';
import { climbStepAssist, type GroundUpOptions, groundUpAssist, isSupportBody } from './traction-assists';

/** Highest step that the tank drives onto, m. */
const STEP = 0.65;
const LOW_GEAR_STEP = 0.9;

const up = new Vec3();
const forward = new Vec3();
const slip = new Vec3();
const lever = new Vec3();
const turning = new Vec3();
const heldVelocity = new Vec3();
const heldSpin = new Vec3();

/** The raycast vehicle of cannon-es on two tracks: its wheels only feel the ground, the grip is that of tracks. */
export class TrackedVehicle extends SteadyVehicle {
  private readonly groundUp: GroundUpOptions;
  private readonly grips: TrackGrip[] = [];

  constructor(
    private readonly host: DrivableWorld,
    chassisBody: Body,
  ) {
    super(chassisBody);
    const isTerrainBody = (body: Body): boolean => body === host.ground;
    this.groundUp = { body: chassisBody, wheels: this.wheelInfos, isTerrainBody, throttle: 0 };
  }

  /** Between the wheel rays and the springs the tank climbs steps; after the springs the assists have their say. */
  override updateSuspension(dt: number): void {
    const { host, groundUp, chassisBody, wheelInfos } = this;
    const { recovery, crawlRequested } = host;
    for (const wheel of wheelInfos) if (isRubbleAside(wheel, chassisBody)) lift(wheel);
    if (!recovery.active) climbStepAssist(host, crawlRequested ? LOW_GEAR_STEP : STEP);
    super.updateSuspension(dt);
    groundUp.throttle = host.driveThrottle;
    groundUp.brake = host.driveBrake;
    groundUp.recovering = recovery.active;
    groundUpAssist(groundUp);
    if (!recovery.active) keepKeel(chassisBody, wheelInfos);
    host.crawlSupport = crawlRequested && !recovery.active ? probeCrawlSupport(host) : undefined;
    const most = recovery.active ? 0 : host.crawlSupport ? chassisBody.mass * GRAVITY * 0.8 : Number.POSITIVE_INFINITY;
    // cannon-es caps only the push that it gives the chassis; the grip of the tracks follows the force noted here.
    for (const wheel of wheelInfos) {
      wheel.suspensionForce = Math.min(wheel.suspensionForce, wheel.maxSuspensionForce, most);
    }
  }

  override updateFriction(dt: number): void {
    const { host, chassisBody, wheelInfos } = this;
    host.crawlContact = false;
    host.crawlSlope = 0;
    if (driveRecovery(host, dt)) {
      host.crawlHeading = undefined;
      return;
    }
    const support = host.crawlSupport;
    const isHolding = support !== undefined && applyCrawlSupport(host, support);
    if (!isHolding || host.trackAsymmetry) host.crawlHeading = undefined;
    heldVelocity.copy(chassisBody.velocity);
    heldSpin.copy(chassisBody.angularVelocity);
    forward.set(0, 0, 1);
    chassisBody.quaternion.vmult(forward, forward);
    up.set(0, 1, 0);
    chassisBody.quaternion.vmult(up, up);
    for (let index = 0; index < wheelInfos.length; index++) {
      const wheel = wheelInfos[index]!;
      const isHeld = isHolding && support.wheels.includes(wheel);
      const grip = this.gripOf(index);
      const { body, hitPointWorld, hitNormalWorld } = wheel.raycastResult;
      if (grip.begin(body, hitPointWorld, hitNormalWorld, chassisBody, forward)) this.drive(wheel, grip, isHeld, dt);
    }
    holdTogether(this.grips, chassisBody, up, host.trackYaw, dt);
  }

  private gripOf(index: number): TrackGrip {
    const known = this.grips[index];
    if (known) return known;
    const grip = new TrackGrip();
    this.grips.push(grip);
    return grip;
  }

  private drive(wheel: WheelInfo, grip: TrackGrip, isHeld: boolean, dt: number): void {
    const { host, chassisBody } = this;
    const load = Math.max(isHeld ? chassisBody.mass * GRAVITY * 0.45 : 0, wheel.suspensionForce) * dt * host.grip;
    grip.mostAcross = load * (host.trackAsymmetry ? DRIVE.grip.flat.acrossBroken : DRIVE.grip.flat.across);
    if (isHeld) {
      grip.mostAlong = Number.POSITIVE_INFINITY;
      grip.brake = 0;
      grip.run(chassisBody, this.heldRun(wheel, grip, dt), dt);
      return;
    }
    grip.mostAlong = load * DRIVE.grip.flat.along;
    grip.brake = wheel.brake * dt;
    // The drive keeps cannon-es's sign, which points backwards.
    grip.run(chassisBody, -wheel.engineForce * dt, dt);
  }

  /** In low gear the wheels cling: all start from the motion before any of them pushed. */
  private heldRun(wheel: WheelInfo, { ground, point, along }: TrackGrip, dt: number): number {
    const { host, chassisBody } = this;
    pointVelocity(ground as Body, point, slip);
    heldVelocity.vsub(slip, slip);
    if (!isStandingStill(host)) {
      point.vsub(chassisBody.position, lever);
      heldSpin.cross(lever, turning);
      slip.vadd(turning, slip);
    }
    return crawlTrackImpulse(host, wheel, along, slip, point, dt, wheel.raycastResult.hitNormalWorld);
  }
}

/** Whether a wheel runs into the side of something light: its spring would throw the tank off it. */
function isRubbleAside({ isInContact, raycastResult: { body, hitNormalWorld } }: WheelInfo, chassis: Body): boolean {
  return isInContact && hitNormalWorld.y < 0.35 && !isSupportBody(body, chassis);
}

/** As cannon-es leaves a wheel that found no ground. */
function lift(wheel: WheelInfo): void {
  wheel.isInContact = false;
  wheel.raycastResult.reset();
  wheel.directionWorld.scale(-1, wheel.raycastResult.hitNormalWorld);
  wheel.suspensionLength = wheel.suspensionRestLength;
  wheel.suspensionRelativeVelocity = 0;
  wheel.clippedInvContactDotSuspension = 1;
}
