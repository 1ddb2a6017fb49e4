import { type Sphere, Vector3 } from 'three';
import { clamp } from '../../../../math/scalars';
import type { Point3 } from '../../../../math/vectors';

const CELLS = 4;

const toEye = new Vector3();
const toSphere = new Vector3();

/** Which of 4 × 4 cells on which face of a cube a vector from the planet's centre goes through. */
export function cubeSectorKey({ x, y, z }: Readonly<Point3>): string {
  const parts = [x, y, z];
  const lengths = parts.map(Math.abs);
  const longest = Math.max(...lengths);
  const axis = lengths.indexOf(longest);
  const cells = parts
    .filter((_, other) => other !== axis)
    .map((part) => clamp(Math.floor(((part / (longest || 1) + 1) * CELLS) / 2), 0, CELLS - 1));
  return [axis, Math.sign(parts[axis]!), ...cells].join(':');
}

/** Whether the eye can see nothing of a sphere, because a solid ball stands in front of it. */
export function isBehindBall({ center, radius }: Sphere, ball: Sphere, eye: Readonly<Point3>): boolean {
  const away = toEye.subVectors(eye, ball.center).length();
  if (away <= ball.radius) return false;
  toEye.divideScalar(away);
  const horizonPlane = ball.radius ** 2 / away;
  if (toSphere.subVectors(center, ball.center).dot(toEye) + radius >= horizonPlane) return false;
  const distance = toSphere.subVectors(center, eye).length();
  if (distance <= radius) return false;
  const offAxis = Math.acos(clamp(-toSphere.dot(toEye) / distance, -1, 1));
  return offAxis + Math.asin(radius / distance) < Math.asin(ball.radius / away);
}
