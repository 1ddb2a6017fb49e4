import { type Matrix4, Vector3 } from 'three';
import type { DestructibleStructure } from '../../structures/model/destructible-structure';

/** Parts that begin higher over the ground than this let grass grow under them, m. */
const LOW = 0.9;
/** Nothing grows so close to a wall, m. */
const MARGIN = 0.4;
/** Less than a square, so that none is missed; m. */
const STEP = 0.7;

const corner = new Vector3();

/** Which square metres of the map something was built on. Ruins count for ever: nothing grows in rubble. */
export class BuiltGround {
  /** One bit for each. */
  private readonly squares: Uint8Array;
  private readonly columns: number;

  constructor(
    private readonly half: number,
    private readonly halfZ: number,
    private readonly height: (x: number, z: number) => number,
  ) {
    this.columns = Math.ceil(half * 2);
    this.squares = new Uint8Array(Math.ceil((this.columns * Math.ceil(halfZ * 2)) / 8));
  }

  /** `onMap` turns a frame of the world into one of the map, where the two differ. */
  add(structure: DestructibleStructure, onMap = (frame: Matrix4): Matrix4 => frame): void {
    const { width, depth, partsRoot, parts } = structure;
    if (width !== undefined && depth !== undefined) this.cover(onMap(partsRoot.matrixWorld), width, depth);
    for (const { m } of parts.values()) {
      const frame = onMap(m.matrixWorld);
      const { elements } = frame;
      const [x, y, z] = [elements[12]!, elements[13]!, elements[14]!];
      const tall = Math.abs(elements[1]!) + Math.abs(elements[5]!) + Math.abs(elements[9]!);
      if (y - tall / 2 < this.height(x, z) + LOW) this.cover(frame, 1, 1);
    }
  }

  isBuilt(x: number, z: number): boolean {
    const square = this.squareAt(x, z);
    return ((this.squares[square >> 3] ?? 0) & (1 << (square & 7))) !== 0;
  }

  /** A rectangle round the origin of that frame, and a margin. */
  cover(frame: Matrix4, width: number, depth: number): void {
    const { elements } = frame;
    const along = Math.hypot(elements[0]!, elements[2]!);
    const aside = Math.hypot(elements[8]!, elements[10]!);
    const reachX = width / 2 + MARGIN / Math.max(along, MARGIN);
    const reachZ = depth / 2 + MARGIN / Math.max(aside, MARGIN);
    const columns = Math.ceil((2 * reachX * along) / STEP) + 1;
    const rows = Math.ceil((2 * reachZ * aside) / STEP) + 1;
    for (let row = 0; row <= rows; row++) {
      for (let column = 0; column <= columns; column++) {
        corner.set(reachX * ((2 * column) / columns - 1), 0, reachZ * ((2 * row) / rows - 1)).applyMatrix4(frame);
        if (Math.abs(corner.x) < this.half && Math.abs(corner.z) < this.halfZ) {
          const square = this.squareAt(corner.x, corner.z);
          this.squares[square >> 3]! |= 1 << (square & 7);
        }
      }
    }
  }

  private squareAt(x: number, z: number): number {
    return Math.floor(z + this.halfZ) * this.columns + Math.floor(x + this.half);
  }
}
