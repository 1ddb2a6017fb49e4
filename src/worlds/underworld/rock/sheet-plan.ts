import { Vector3 } from 'three';
import type { Point3 } from '../../../math/vectors';

export type SheetKind = 'ceiling' | 'wall' | 'deck';

/** How a sheet is drawn; nothing in the game depends on it. */
export interface SheetLook {
  colour: number;
  /** Drawn as a slab of this depth, m; absent where nobody sees its back. */
  slab?: number;
  /** Of decks that overlap, the one of the lowest layer shows. */
  layer?: number;
  /** The direction across a deck in which its open edges lie. */
  across?: Readonly<Vector3>;
}

/** A flat rectangle whose grid points are pushed out along u × v. */
export interface SheetPlan extends SheetLook {
  kind: SheetKind;
  center: Readonly<Vector3>;
  u: Readonly<Vector3>;
  v: Readonly<Vector3>;
  /** Along u and along v, m. */
  width: number;
  height: number;
  /** From a point of the flat rectangle to its height along the normal, m. */
  relief?: (point: Readonly<Point3>) => number;
}

export const EAST: Readonly<Vector3> = new Vector3(1, 0, 0);
export const WEST: Readonly<Vector3> = new Vector3(-1, 0, 0);
export const NORTH: Readonly<Vector3> = new Vector3(0, 0, -1);
export const SOUTH: Readonly<Vector3> = new Vector3(0, 0, 1);

/** A sheet is named by its place in the order of building. */
export function sheetId(index: number): string {
  return `rock-${index}`;
}

/** A level direction turned a quarter, as +z turns into +x. */
export function sideOf({ x, z }: Readonly<Point3>): Vector3 {
  return new Vector3(z, 0, -x);
}
