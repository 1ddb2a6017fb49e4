/*
 * Rotates the body's own y or z axis into world space, overwriting `out`.
 */
import type { Body, Vec3 } from 'cannon-es';

export function hullUp({ quaternion }: Body, out: Vec3): Vec3 {
  return quaternion.vmult(out.set(0, 1, 0), out);
}

export function hullForward({ quaternion }: Body, out: Vec3): Vec3 {
  return quaternion.vmult(out.set(0, 0, 1), out);
}
