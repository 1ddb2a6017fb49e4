import {
  type Body,
  Quaternion,
  RaycastVehicle,
  Vec3,
  type WheelInfo,
  type WheelInfoOptions,
  type World,
} from 'cannon-es';
import { applyTyreFriction } from './tyre-friction';

const WHEEL_RAY = { skipBackfaces: true };
/** A spring that stands on a wall pushes as if the wall leant this much, at least. */
const LEAST_SUPPORT = 0.1;

const forward = new Vec3();
const impulse = new Vec3();
const lever = new Vec3();
const motion = new Vec3();
const along = new Vec3();
const end = new Vec3();
const up = new Vec3();
const axle = new Vec3();
const steering = new Quaternion();
const rolling = new Quaternion();

/**
 * The raycast vehicle of cannon-es, step for step, without the vectors that it makes anew for every wheel: a few patrols and a
 * train would hand the collector a megabyte each second.
 */
export class SteadyVehicle extends RaycastVehicle {
  /** All our vehicles look along +z, with their wheels below them. */
  constructor(chassisBody: Body) {
    super({ chassisBody, indexRightAxis: 0, indexUpAxis: 1, indexForwardAxis: 2 });
  }

  override addWheel(options: WheelInfoOptions): number {
    return super.addWheel({ directionLocal: new Vec3(0, -1, 0), axleLocal: new Vec3(-1, 0, 0), ...options });
  }

  override updateVehicle(dt: number): void {
    const { wheelInfos, chassisBody } = this;
    forward.set(0, 0, 1);
    chassisBody.vectorToWorldFrame(forward, forward);
    const speed = 3.6 * chassisBody.velocity.length();
    this.currentVehicleSpeedKmHour = forward.dot(chassisBody.velocity) < 0 ? -speed : speed;

    for (let index = 0; index < wheelInfos.length; index++) this.castRay(wheelInfos[index]!);
    this.updateSuspension(dt);
    for (let index = 0; index < wheelInfos.length; index++) {
      const { suspensionForce, maxSuspensionForce, raycastResult } = wheelInfos[index]!;
      raycastResult.hitNormalWorld.scale(Math.min(suspensionForce, maxSuspensionForce) * dt, impulse);
      raycastResult.hitPointWorld.vsub(chassisBody.position, lever);
      chassisBody.applyImpulse(impulse, lever);
    }
    this.updateFriction(dt);
    for (let index = 0; index < wheelInfos.length; index++) this.roll(wheelInfos[index]!, dt);
  }

  override updateFriction(dt: number): void {
    const { wheelInfos, chassisBody } = this;
    // Only tyres grip by how they are turned: tracks and rail wheels bring their own friction, and are spared this.
    for (let index = 0; index < wheelInfos.length; index++) this.turn(wheelInfos[index]!);
    applyTyreFriction(chassisBody, wheelInfos, dt);
  }

  override castRay(wheel: WheelInfo): number {
    this.updateWheelTransformWorld(wheel);
    const { chassisBody } = this;
    const { raycastResult, radius, suspensionRestLength, maxSuspensionTravel, directionWorld } = wheel;
    directionWorld.scale(suspensionRestLength + radius, along);
    wheel.chassisConnectionPointWorld.vadd(along, end);
    raycastResult.reset();
    // The ray must not find the chassis itself.
    const { collisionResponse } = chassisBody;
    chassisBody.collisionResponse = false;
    (this.world as World).raycastClosest(wheel.chassisConnectionPointWorld, end, WHEEL_RAY, raycastResult);
    chassisBody.collisionResponse = collisionResponse;
    if (!raycastResult.body) {
      wheel.suspensionLength = suspensionRestLength;
      wheel.suspensionRelativeVelocity = 0;
      directionWorld.scale(-1, raycastResult.hitNormalWorld);
      wheel.clippedInvContactDotSuspension = 1;
      return -1;
    }
    const depth = raycastResult.distance;
    wheel.isInContact = true;
    const shortest = suspensionRestLength - maxSuspensionTravel;
    wheel.suspensionLength = Math.max(shortest, depth - radius);
    const support = raycastResult.hitNormalWorld.dot(directionWorld);
    this.feelMotion(raycastResult.hitPointWorld);
    const closing = raycastResult.hitNormalWorld.dot(motion);
    if (support >= -LEAST_SUPPORT) {
      wheel.suspensionRelativeVelocity = 0;
      wheel.clippedInvContactDotSuspension = 1 / LEAST_SUPPORT;
    } else {
      const inverse = -1 / support;
      wheel.suspensionRelativeVelocity = closing * inverse;
      wheel.clippedInvContactDotSuspension = inverse;
    }
    return depth;
  }

  /** Where the wheel is drawn. */
  override updateWheelTransform(index: number): void {
    const wheel = this.wheelInfos[index]!;
    this.updateWheelTransformWorld(wheel);
    this.turn(wheel);
    const { position } = wheel.worldTransform;
    wheel.directionWorld.scale(wheel.suspensionLength, position);
    position.vadd(wheel.chassisConnectionPointWorld, position);
  }

  /** With the chassis, by its steering and about its axle. */
  private turn(wheel: WheelInfo): void {
    wheel.directionLocal.scale(-1, up);
    axle.copy(wheel.axleLocal);
    axle.normalize();
    steering.setFromAxisAngle(up, wheel.steering);
    rolling.setFromAxisAngle(axle, wheel.rotation);
    const { quaternion } = wheel.worldTransform;
    this.chassisBody.quaternion.mult(steering, quaternion);
    quaternion.mult(rolling, quaternion);
    quaternion.normalize();
  }

  /** How far the wheel turns in this step; one that brakes harder than it drives stands still. */
  private roll(wheel: WheelInfo, dt: number): void {
    if (wheel.isInContact) {
      const { hitNormalWorld } = wheel.raycastResult;
      this.feelMotion(wheel.chassisConnectionPointWorld);
      forward.set(0, 0, 1);
      this.chassisBody.vectorToWorldFrame(forward, forward);
      forward.addScaledVector(-forward.dot(hitNormalWorld), hitNormalWorld, forward);
      wheel.deltaRotation = (-forward.dot(motion) * dt) / wheel.radius;
    }
    if (Math.abs(wheel.brake) > Math.abs(wheel.engineForce)) wheel.deltaRotation = 0;
    wheel.rotation += wheel.deltaRotation;
    wheel.deltaRotation *= 0.99;
  }

  /** Leaves in `motion` how fast a point of the chassis moves. */
  private feelMotion(point: Vec3): void {
    const { position, velocity, angularVelocity } = this.chassisBody;
    point.vsub(position, lever);
    angularVelocity.cross(lever, motion);
    velocity.vadd(motion, motion);
  }
}
