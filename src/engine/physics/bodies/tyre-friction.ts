import { type Body, Quaternion, Vec3, type WheelInfo } from 'cannon-es';
import { clamp } from '../../../math/scalars';

/** The share of a tyre's sideways speed that one step takes away. */
const SIDE_DAMPING = 0.2;
/** A push along the tyre uses up half as much of its grip as one across. */
const ROLLING_SHARE = 0.5;
const AXLE = new Vec3(1, 0, 0);

/** For each wheel, its directions on the ground. */
const directions: { across: Vec3; along: Vec3 }[] = [];
const lever = new Vec3();
const groundLever = new Vec3();
const slip = new Vec3();
const groundMotion = new Vec3();
const impulse = new Vec3();
const turn = new Vec3();
const inverse = new Quaternion();

/** The friction of cannon-es's raycast vehicle, number for number, for a chassis whose axles lie along x and up is y. */
export function applyTyreFriction(chassis: Body, wheels: readonly WheelInfo[], dt: number): void {
  while (directions.length < wheels.length) directions.push({ across: new Vec3(), along: new Vec3() });
  // All wheels answer the same motion before any of them pushes.
  for (let index = 0; index < wheels.length; index++) findImpulses(chassis, wheels[index]!, index, dt);
  for (let index = 0; index < wheels.length; index++) push(chassis, wheels[index]!, index);
}

function findImpulses(chassis: Body, wheel: WheelInfo, index: number, dt: number): void {
  const { body: ground, hitPointWorld: point, hitNormalWorld: normal } = wheel.raycastResult;
  wheel.sideImpulse = wheel.forwardImpulse = 0;
  wheel.skidInfo = 1;
  if (!ground) return;
  const { across, along } = directions[index]!;
  wheel.worldTransform.quaternion.vmult(AXLE, across);
  across.addScaledVector(-across.dot(normal), normal, across);
  across.normalize();
  normal.cross(across, along).normalize();
  motionAt(chassis, point, lever, slip).vsub(motionAt(ground, point, groundLever, groundMotion), slip);

  const side = -SIDE_DAMPING * across.dot(slip) * (1 / (chassis.invMass + ground.invMass));
  const toStop = -along.dot(slip) * (1 / (mobility(chassis, lever, along) + mobility(ground, groundLever, along)));
  const forward = clamp(toStop, -wheel.brake, wheel.brake) + wheel.engineForce * dt;
  const grip = wheel.suspensionForce * dt * wheel.frictionSlip;
  const rolling = (forward * ROLLING_SHARE) / wheel.forwardAcceleration;
  const cornering = side / wheel.sideAcceleration;
  const demand = rolling * rolling + cornering * cornering;
  wheel.sliding = demand > grip * grip;
  if (wheel.sliding) wheel.skidInfo = grip / Math.sqrt(demand);
  const share = side !== 0 && wheel.skidInfo < 1 ? wheel.skidInfo : 1;
  wheel.forwardImpulse = forward * share;
  wheel.sideImpulse = side * share;
}

function push(chassis: Body, wheel: WheelInfo, index: number): void {
  const { body: ground, hitPointWorld: point } = wheel.raycastResult;
  if (!ground) return;
  const { across, along } = directions[index]!;
  point.vsub(chassis.position, lever);
  if (wheel.forwardImpulse !== 0) chassis.applyImpulse(along.scale(wheel.forwardImpulse, impulse), lever);
  if (wheel.sideImpulse === 0) return;
  point.vsub(ground.position, groundLever);
  // Pushed at the height of the ground, a car would roll over in every bend.
  chassis.quaternion.conjugate(inverse).vmult(lever, lever).y *= wheel.rollInfluence;
  chassis.quaternion.vmult(lever, lever);
  chassis.applyImpulse(across.scale(wheel.sideImpulse, impulse), lever);
  ground.applyImpulse(impulse.negate(impulse), groundLever);
}

/** How fast a point of a body moves; leaves the way from the body's middle to it in `arm`. */
function motionAt(body: Body, point: Vec3, arm: Vec3, out: Vec3): Vec3 {
  point.vsub(body.position, arm);
  body.angularVelocity.cross(arm, out).vadd(body.velocity, out);
  return out;
}

/** The speed that a unit impulse in a direction gives to the point at the end of the arm. */
function mobility(body: Body, arm: Vec3, direction: Vec3): number {
  body.invInertiaWorld.vmult(arm.cross(direction, turn), turn);
  return body.invMass + direction.dot(turn.cross(arm, turn));
}
