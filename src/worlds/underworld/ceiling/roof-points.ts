import { Vector3 } from 'three';
import type { CaveSurface } from '../rock/cave-surface';

/** The sheet's point over a place, and the normal of its triangle there; nothing beside it, or if it is no roof. */
export function ceilingContactAt(
  sheet: CaveSurface,
  x: number,
  z: number,
): { point: Vector3; normal: Vector3 } | undefined {
  const normal = new Vector3();
  const y = sheet.surfaceKind === 'ceiling' && sheet.normal.y < 0 ? sheet.heightAt(x, z, normal) : undefined;
  return y === undefined ? undefined : { point: new Vector3(x, y, z), normal };
}

export function ceilingPointAt(sheet: CaveSurface, x: number, z: number): Vector3 | undefined {
  return ceilingContactAt(sheet, x, z)?.point;
}
