import { smoothstep } from '../math/scalars';
import type { WorldProfile } from './maps';

export interface TsarMountain {
  x: number;
  z: number;
  /** m */
  radius: number;
  /** The height that the slopes aim for; the summit crater keeps them a little below it, m. */
  peak: number;
}

/** The one big mountain; maps without a frontier have none. */
export function tsarMountain(profile: Readonly<WorldProfile>): TsarMountain | undefined {
  if (!profile.frontier) return undefined;
  return { x: 0.275 * profile.width, z: -0.3 * profile.depth, radius: 230, peak: 145 };
}

/** −∞ wherever the mountain is not, so that a maximum ignores it. */
export function tsarMountainHeight(mountain: TsarMountain | undefined, x: number, z: number): number {
  if (!mountain) return Number.NEGATIVE_INFINITY;
  const distance = Math.hypot(x - mountain.x, z - mountain.z);
  if (distance >= mountain.radius) return Number.NEGATIVE_INFINITY;
  const crater = distance < 29 ? 18 * (1 - distance / 29) ** 2 : 0;
  return mountain.peak * smoothstep(1 - distance / mountain.radius) - crater;
}
