import type { SurfaceConditions } from '../../../engine/contracts/ground-queries';
import { LOWEST_DRY_GROUND } from '../layout/floor-profile';

/** Low ground within this rectangle is water; all other low ground is lava. In m. */
export const SEA = { x0: -140, x1: -90, z0: -102, z1: -36, level: -4 } as const;

const BASALT: SurfaceConditions = { kind: 'dry', name: 'БАЗАЛЬТ', depth: 0, grip: 1, viscosity: 0 };
const LAVA: SurfaceConditions = { ...BASALT, kind: 'lava', name: 'ЛАВА' };

export function isInSea(x: number, z: number): boolean {
  return x > SEA.x0 && x < SEA.x1 && z > SEA.z0 && z < SEA.z1;
}

export function isLava(x: number, z: number, height: number): boolean {
  return height < LOWEST_DRY_GROUND && !isInSea(x, z);
}

/** What the tracks meet at a place whose ground has that height. */
export function surfaceAt(x: number, z: number, height: number): Readonly<SurfaceConditions> {
  if (height >= LOWEST_DRY_GROUND) return BASALT;
  if (!isInSea(x, z)) return LAVA;
  return { ...BASALT, kind: 'river', name: 'ПОДЗЕМНОЕ МОРЕ', depth: Math.max(0, SEA.level - height) };
}
