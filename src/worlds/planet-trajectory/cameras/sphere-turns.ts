import { Quaternion, Vector3 } from 'three';
import { levelled } from '../../../math/attitude';
import { FORWARD } from '../../../math/axes';
import { clamp, lerp } from '../../../math/scalars';

const NO_TURN = new Quaternion();

const axis = new Vector3();
const whole = new Quaternion();
const part = new Quaternion();
const from = new Vector3();
const to = new Vector3();

/** The unit tangent at a unit normal that is nearest to a direction. */
export function tangentToward(normal: Vector3, direction = FORWARD, out = new Vector3()): Vector3 {
  if (levelled(out.copy(direction), normal).lengthSq() < 1e-10) levelled(out.set(1, 0, 0), normal);
  if (out.lengthSq() < 1e-10) levelled(out.set(0, 1, 0), normal);
  return out.normalize();
}

/** Takes unit `a` to unit `b`; between opposite ones the half turn goes about the axis nearest to `hint`. */
export function rotationBetween(a: Vector3, b: Vector3, hint: Vector3, out: Quaternion): Quaternion {
  const cosine = a.dot(b);
  if (cosine > 1 - 1e-12) return out.identity();
  if (cosine < -0.999999) return out.setFromAxisAngle(tangentToward(a, hint, axis), Math.PI);
  return out.setFromUnitVectors(a, b);
}

/** Turns a unit vector, in place, by a share of its way to another one. */
export function turnByShare(direction: Vector3, target: Vector3, share: number, hint: Vector3): Vector3 {
  part.slerpQuaternions(NO_TURN, rotationBetween(direction, target, hint, whole), share);
  return direction.applyQuaternion(part).normalize();
}

/** Turns a unit vector, in place, by at most an angle. */
export function turnToward(direction: Vector3, target: Vector3, maxAngle: number, hint: Vector3): Vector3 {
  const angle = Math.acos(clamp(direction.dot(target), -1, 1));
  return angle < 1e-9 ? direction.copy(target) : turnByShare(direction, target, Math.min(1, maxAngle / angle), hint);
}

/** From `a` to `b` round a centre, not through it. The middle of half a circle is raised by `lift`. */
export function arcLerp(
  a: Vector3,
  b: Vector3,
  share: number,
  centre: Vector3,
  hint: Vector3,
  lift: number,
  out: Vector3,
): Vector3 {
  const start = from.subVectors(a, centre).length();
  const end = to.subVectors(b, centre).length();
  if (start < 1e-8 || end < 1e-8) return out.lerpVectors(a, b, share);
  const angle = Math.acos(clamp(from.divideScalar(start).dot(to.divideScalar(end)), -1, 1));
  const distance = lerp(start, end, share) + (Math.sin(Math.PI * share) * lift * angle) / Math.PI;
  return out.copy(centre).addScaledVector(turnByShare(from, to, share, hint), distance);
}
