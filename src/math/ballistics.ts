import type { Point3 } from './vectors';

/** m/s² */
export const GRAVITY = 9.81;

/** Moves a point exactly under gravity, without drag; both records are changed in place. */
export function ballisticStep(position: Point3, velocity: Point3, dt: number): void {
  position.x += velocity.x * dt;
  position.y += velocity.y * dt - 0.5 * GRAVITY * dt * dt;
  position.z += velocity.z * dt;
  velocity.y -= GRAVITY * dt;
}

/** The flatter of the two launch angles that reach a point; undefined when it is out of reach. */
export function ballisticElevation(
  distance: number,
  rise: number,
  speed: number,
  gravity = GRAVITY,
): number | undefined {
  const square = speed * speed;
  const discriminant = square * square - gravity * (gravity * distance * distance + 2 * rise * square);
  if (discriminant < 0) return undefined;
  return Math.atan2(square - Math.sqrt(discriminant), gravity * distance);
}

/** The unit vector of a yaw (0 looks along +z, a quarter turn along +x) and an elevation. */
export function aimDirection<T extends Point3>(yaw: number, elevation: number, out: T): T {
  const flat = Math.cos(elevation);
  out.x = flat * Math.sin(yaw);
  out.y = Math.sin(elevation);
  out.z = flat * Math.cos(yaw);
  return out;
}
