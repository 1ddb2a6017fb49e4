import { fileUnder } from '../../../math/maps';
import type { Reservation } from '../../contracts/flat-terrain';

/** Side of a square of the index, m. */
const CELL = 32;

/**
 * The discs that placements keep clear of, in the order of their making. Roads alone leave a thousand, and roads, grass
 * and guards ask for free places by the ten thousand, so the discs are also filed by the squares that they touch.
 */
export class ReservedGround {
  readonly discs: Reservation[] = [];
  private readonly cells = new Map<number, Reservation[]>();

  add(disc: Reservation): void {
    this.discs.push(disc);
    const { x, z, r } = disc;
    for (let row = Math.floor((z - r) / CELL); row <= Math.floor((z + r) / CELL); row++) {
      for (let column = Math.floor((x - r) / CELL); column <= Math.floor((x + r) / CELL); column++) {
        fileUnder(this.cells, cellKey(column, row), disc);
      }
    }
  }

  isFree(x: number, z: number, r: number): boolean {
    for (let row = Math.floor((z - r) / CELL); row <= Math.floor((z + r) / CELL); row++) {
      for (let column = Math.floor((x - r) / CELL); column <= Math.floor((x + r) / CELL); column++) {
        for (const disc of this.cells.get(cellKey(column, row)) ?? []) {
          if ((x - disc.x) ** 2 + (z - disc.z) ** 2 < (disc.r + r) ** 2) return false;
        }
      }
    }
    return true;
  }
}

const cellKey = (column: number, row: number): number => column * 65536 + row;
