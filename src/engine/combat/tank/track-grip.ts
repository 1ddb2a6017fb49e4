import { Body, Vec3 } from 'cannon-es';
import { clamp } from '../../../math/scalars';
import { pointVelocity } from '../../physics/queries/point-velocity';

/** How much faster than the tank its tracks may run under loose things, m/s. */
const BELT_SPEED = 3;
const PASSES = 6;

const slip = new Vec3();
const other = new Vec3();
const push = new Vec3();
const lever = new Vec3();
const turning = new Vec3();

/** How one stretch of track meets the ground in one step. Impulses are in N·s. */
export class TrackGrip {
  /** Nothing under the wheel: absent. */
  ground: Body | undefined;
  readonly point = new Vec3();
  /** Along the track and across it, on the ground. */
  readonly along = new Vec3();
  readonly across = new Vec3();
  /** What the load allows along and across. */
  mostAlong = 0;
  mostAcross = 0;
  brake = 0;
  private running = 0;
  private sideways = 0;
  private braking = 0;
  /** The mass that chassis and ground together set against a push at this point, kg. */
  private massAlong = 0;
  private massAcross = 0;

  /** False where the track stands on end against the ground. */
  begin(body: Body | null | undefined, point: Vec3, normal: Vec3, chassis: Body, forward: Vec3): boolean {
    this.ground = undefined;
    if (!body) return false;
    forward.addScaledVector(-forward.dot(normal), normal, this.along);
    if (this.along.lengthSquared() < 1e-8) return false;
    this.along.normalize();
    normal.cross(this.along, this.across);
    this.across.normalize();
    this.ground = body;
    this.point.copy(point);
    this.massAlong = massBetween(chassis, body, this.point, this.along);
    this.massAcross = massBetween(chassis, body, this.point, this.across);
    this.running = 0;
    this.sideways = 0;
    this.braking = 0;
    return true;
  }

  /** The track runs: a push that doesn't ask how the tank moves. What lies loose under it gives way before that. */
  run(chassis: Body, impulse: number, dt: number): void {
    let most = this.mostAlong;
    if (this.ground?.type === Body.DYNAMIC) {
      this.feelSlip(chassis, dt);
      const left = BELT_SPEED + chassis.velocity.length() - slip.dot(this.along) * Math.sign(impulse);
      most = Math.min(most, Math.max(0, left) * this.massAlong);
    }
    this.running = clamp(impulse, -most, most);
    this.give(chassis, this.along, this.running);
  }

  /**
   * Takes the slip away, as far as brake and load allow. The tracks don't fight `turn`, the part of the chassis' spin
   * that the driver asked for.
   */
  hold(chassis: Body, turn: Vec3, dt: number): void {
    const { along, across, mostAlong, mostAcross, running, braking, sideways } = this;
    this.feelSlip(chassis, dt);
    this.point.vsub(chassis.position, lever);
    turn.cross(lever, other);
    const held = clamp(sideways - (slip.dot(across) - other.dot(across)) * this.massAcross, -mostAcross, mostAcross);
    this.sideways = held;
    this.give(chassis, across, held - sideways);
    if (this.brake === 0) return;
    this.feelSlip(chassis, dt);
    const braked = clamp(braking - slip.dot(along) * this.massAlong, -this.brake, this.brake);
    this.braking = clamp(running + braked, -mostAlong, mostAlong) - running;
    this.give(chassis, along, this.braking - braking);
  }

  /** What gravity and the other gathered forces are about to add counts as slip already. */
  private feelSlip(chassis: Body, dt: number): void {
    pointVelocity(chassis, this.point, slip);
    pointVelocity(this.ground as Body, this.point, other);
    slip.vsub(other, slip);
    slip.addScaledVector(dt / chassis.mass, chassis.force, slip);
  }

  /** Whatever carries the tank gets the same push the other way. */
  private give(chassis: Body, direction: Vec3, impulse: number): void {
    const ground = this.ground as Body;
    direction.scale(impulse, push);
    this.point.vsub(chassis.position, lever);
    chassis.applyImpulse(push, lever);
    if (ground.mass <= 0) return;
    push.negate(push);
    this.point.vsub(ground.position, lever);
    ground.applyImpulse(push, lever);
  }
}

/**
 * The grips share the slip among them until none is left: on a slope the lower ones do what the upper ones can't. As
 * much of the chassis' spin about its own `up` as the driver asked for with `wantedYaw` (rad/s) is left alone.
 */
export function holdTogether(
  grips: readonly TrackGrip[],
  chassis: Body,
  up: Vec3,
  wantedYaw: number,
  dt: number,
): void {
  for (let pass = 0; pass < PASSES; pass++) {
    for (let index = 0; index < grips.length; index++) {
      const grip = grips[pass % 2 === 0 ? index : grips.length - 1 - index]!;
      if (!grip.ground) continue;
      const spin = chassis.angularVelocity.dot(up);
      const allowed = spin * wantedYaw > 0 ? Math.sign(spin) * Math.min(Math.abs(spin), Math.abs(wantedYaw)) : 0;
      grip.hold(chassis, up.scale(allowed, turning), dt);
    }
  }
}

function massBetween(chassis: Body, ground: Body, point: Vec3, direction: Vec3): number {
  return 1 / (speedPerImpulse(chassis, point, direction) + speedPerImpulse(ground, point, direction));
}

/** What a unit impulse along a direction does to the body's matter at a point, along the same direction. */
function speedPerImpulse({ position, invMass, invInertiaWorld }: Body, point: Vec3, direction: Vec3): number {
  if (invMass === 0) return 0;
  point.vsub(position, lever);
  lever.cross(direction, push);
  invInertiaWorld.vmult(push, other);
  return invMass + push.dot(other);
}
