import { type Body, Vec3 } from 'cannon-es';
import { clamp } from '../../../math/scalars';
import { copyPoint, type Point3 } from '../../../math/vectors';
import { hullForward, hullUp } from './hull-axes';

export const RIGHTING = {
  /** It lasts so long at most, and the next may begin so long after its start, s. */
  duration: 3,
  interval: 5,
  /** A faster tank is refused, m/s. */
  fastest: 3,
};

/** Torque for each kg of the hull: per radian of lean, per rad/s of spin, and at most. */
const PULL = 28;
const DAMPING = 14;
const STRONGEST = 40;
/** The hull stands when the cosine of its lean is above this and it turns more slowly than that, rad/s. */
const UPRIGHT = 0.995;
const STILL = 0.12;

const up = new Vec3();
const normal = new Vec3();
const torque = new Vec3();

/** Adds the torque that turns a hull onto the ground; true once it stands. */
export function turnUpright(tank: Body, groundNormal: Readonly<Point3>): boolean {
  const { mass, angularVelocity } = tank;
  const cosine = clamp(hullUp(tank, up).dot(copyPoint(groundNormal, normal)), -1, 1);
  up.cross(normal, torque);
  // Exactly on its roof, it rolls over its side.
  if (cosine < 0 && torque.lengthSquared() < 1e-8) hullForward(tank, torque);
  torque.normalize();
  torque.scale(Math.acos(cosine) * PULL, torque).addScaledVector(-DAMPING, angularVelocity, torque);
  tank.torque.addScaledVector(mass * Math.min(1, STRONGEST / torque.length()), torque, tank.torque);
  return cosine > UPRIGHT && angularVelocity.length() < STILL;
}
