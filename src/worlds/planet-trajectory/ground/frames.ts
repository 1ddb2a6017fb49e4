import { Quaternion, Vector3 } from 'three';
import type { SurfaceFrame } from '../../../engine/contracts/spherical-surface';
import { attitudeOf, levelled } from '../../../math/attitude';
import { ACROSS, FORWARD, UP } from '../../../math/axes';
import type { Point3 } from '../../../math/vectors';

export interface TangentBasis {
  readonly normal: Vector3;
  readonly right: Vector3;
  readonly forward: Vector3;
}

export const ORIGIN: Readonly<Vector3> = new Vector3();

export function emptyBasis(): TangentBasis {
  return { normal: new Vector3(), right: new Vector3(), forward: new Vector3() };
}

/** Axes of the plane that touches the sphere at a unit normal; `forward` leans towards +z. */
export function tangentBasis(normal: Readonly<Point3>, out = emptyBasis()): TangentBasis {
  out.normal.copy(normal);
  if (levelled(out.forward.copy(FORWARD), out.normal).lengthSq() < 1e-8) levelled(out.forward.copy(ACROSS), out.normal);
  out.forward.normalize();
  out.right.crossVectors(out.normal, out.forward).normalize();
  return out;
}

export function emptyFrame(): SurfaceFrame {
  return { up: new Vector3(), forward: new Vector3(), right: new Vector3(), quaternion: new Quaternion() };
}

/** How something stands upright at a point of a sphere, heading as nearly as it can along `wantedForward`. */
export function surfaceFrame(
  point: Readonly<Point3>,
  wantedForward: Readonly<Point3> = FORWARD,
  centre: Readonly<Point3> = ORIGIN,
  out = emptyFrame(),
): SurfaceFrame {
  const { up, forward, right, quaternion } = out;
  levelled(forward.copy(wantedForward), up.subVectors(point, centre).normalize());
  if (forward.lengthSq() < 1e-10) forward.crossVectors(Math.abs(up.y) < 0.8 ? UP : ACROSS, up);
  right.crossVectors(up, forward).normalize();
  forward.crossVectors(right, up).normalize();
  attitudeOf(up, forward, quaternion);
  return out;
}
