import type { Point3 } from './vectors';

/** Cells to either side of the origin that keys tell apart; three such numbers still make a small integer. */
const SPAN = 512;

/** The key of the cubic cell that holds a point. Cells 1024 apart share a key: whoever looks one up tests what he finds. */
export function cellKey({ x, y, z }: Readonly<Point3>, cell: number): number {
  return keyOf(Math.floor(x / cell), Math.floor(y / cell), Math.floor(z / cell));
}

/** Visits the key of every cell that a box touches when it is grown by a margin. */
export function visitCells(min: Point3, max: Point3, margin: number, cell: number, visit: (key: number) => void): void {
  const lastX = Math.floor((max.x + margin) / cell);
  const lastY = Math.floor((max.y + margin) / cell);
  const lastZ = Math.floor((max.z + margin) / cell);
  for (let x = Math.floor((min.x - margin) / cell); x <= lastX; x++) {
    for (let y = Math.floor((min.y - margin) / cell); y <= lastY; y++) {
      for (let z = Math.floor((min.z - margin) / cell); z <= lastZ; z++) visit(keyOf(x, y, z));
    }
  }
}

function keyOf(x: number, y: number, z: number): number {
  const mask = 2 * SPAN - 1;
  return (((x + SPAN) & mask) << 20) | (((y + SPAN) & mask) << 10) | ((z + SPAN) & mask);
}
