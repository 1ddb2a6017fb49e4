import { type Body, Vec3, type WheelInfo } from 'cannon-es';
import { GRAVITY } from '../../../math/ballistics';
import { smoothRamp } from '../../../math/scalars';

/** The sine of the lean at which the low weight of engine and floor begins to tell, and where it tells in full. */
const FIRST_LEAN = 0.35;
const FULL_LEAN = 0.7;
/** How far under its centre the hull's weight seems to hang then, m. */
const WEIGHT_DEPTH = 1.6;
/** How fast a hull stops turning over, 1/s: in the air always, on one track only when it leans. */
const DAMPING = 4;

const VERTICAL = new Vec3(0, 1, 0);

const axis = new Vec3();
const up = new Vec3();
const spin = new Vec3();

/**
 * A tank carries its weight low, but its body turns about the middle of the hull: without this it would roll over in
 * every fast bend on a hillside.
 */
export function keepKeel(chassis: Body, wheels: readonly WheelInfo[], groundUp = VERTICAL): void {
  const { mass, torque, angularVelocity } = chassis;
  let standing = 0;
  for (const { isInContact } of wheels) if (isInContact) standing++;
  // On three wheels it stands as the ground lies.
  if (standing > 2) return;
  chassis.quaternion.vmult(VERTICAL, up).cross(groundUp, axis);
  const lean = up.dot(groundUp) > 0 ? Math.hypot(axis.x, axis.y, axis.z) : 1;
  const share = smoothRamp((lean - FIRST_LEAN) / (FULL_LEAN - FIRST_LEAN));
  const pull = mass * GRAVITY * WEIGHT_DEPTH * share;
  torque.addScaledVector(pull, axis, torque);
  angularVelocity.addScaledVector(-angularVelocity.dot(up), up, spin);
  torque.addScaledVector(-(standing > 1 ? share : 1) * DAMPING * mass, spin, torque);
}
