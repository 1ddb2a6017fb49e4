import type { Heightfield, Vec3 } from 'cannon-es';

declare module 'cannon-es' {
  interface Heightfield {
    /** How far behind its face the field is solid, m. Absent: without end, as the ground is. */
    thickness?: number;
  }
}

/** Whether a point so deep behind the face has come out of the field's back. */
export function isBehindField({ thickness }: Heightfield, depth: number): boolean {
  return thickness !== undefined && depth > thickness;
}

/** A point of a height field's surface in the field's own frame: heights run along z. */
export interface FieldPoint {
  z: number;
  nx: number;
  ny: number;
  nz: number;
}

/** Height and unit normal of the triangle under (x, y); false outside the field. */
export function sampleField(field: Heightfield, x: number, y: number, out: FieldPoint): boolean {
  const { data, elementSize } = field;
  const across = x / elementSize;
  const along = y / elementSize;
  const column = Math.floor(across);
  const row = Math.floor(along);
  const near = data[column];
  const far = data[column + 1];
  if (!near || !far || row < 0 || row >= near.length - 1) return false;
  const u = across - column;
  const v = along - row;
  const h10 = far[row]!;
  const h01 = near[row + 1]!;
  let riseX: number;
  let riseY: number;
  if (u + v <= 1) {
    const h00 = near[row]!;
    riseX = h10 - h00;
    riseY = h01 - h00;
    out.z = h00 + riseX * u + riseY * v;
  } else {
    const h11 = far[row + 1]!;
    riseX = h11 - h01;
    riseY = h11 - h10;
    out.z = h11 - riseX * (1 - u) - riseY * (1 - v);
  }
  const scale = 1 / Math.sqrt(riseX * riseX + riseY * riseY + elementSize * elementSize);
  out.nx = -riseX * scale;
  out.ny = -riseY * scale;
  out.nz = elementSize * scale;
  return true;
}

/** Where a segment meets the surface: its share of the segment, and the surface's unit normal. */
export interface FieldCrossing {
  share: number;
  nx: number;
  ny: number;
  nz: number;
}

const met: FieldCrossing = { share: 0, nx: 0, ny: 0, nz: 0 };

/**
 * Grid traversal. Follows a segment through a height field, cell by cell. cannon-es's own test bounds a cell by two of
 * its four corners and so misses up to a sixth of all rays on steep diagonal slopes. `crossed` is told of each crossing
 * in order, always in the same record; true ends the walk.
 */
export function walkField(
  field: Heightfield,
  { x, y, z }: Vec3,
  { x: dx, y: dy, z: dz }: Vec3,
  crossed: (crossing: FieldCrossing) => boolean,
): void {
  const { data, elementSize: size } = field;
  const columns = data.length - 1;
  const rows = data[0]!.length - 1;
  // Only the part of the segment over the field and not above its highest point matters.
  let start = 0;
  let end = 1;
  for (let axis = 0; axis < 3; axis++) {
    const from = axis === 0 ? x : axis === 1 ? y : z;
    const step = axis === 0 ? dx : axis === 1 ? dy : dz;
    const low = axis === 2 ? Number.NEGATIVE_INFINITY : 0;
    const high = axis === 0 ? columns * size : axis === 1 ? rows * size : (field.maxValue ?? 0) + 1e-3;
    if (Math.abs(step) < 1e-12) {
      if (from < low || from > high) return;
      continue;
    }
    const a = (low - from) / step;
    const b = (high - from) / step;
    start = Math.max(start, Math.min(a, b));
    end = Math.min(end, Math.max(a, b));
    if (start > end) return;
  }
  const stepColumn = dx > 0 ? 1 : -1;
  const stepRow = dy > 0 ? 1 : -1;
  let column = Math.min(columns - 1, Math.max(0, Math.floor((x + dx * start) / size)));
  let row = Math.min(rows - 1, Math.max(0, Math.floor((y + dy * start) / size)));
  const perColumn = dx === 0 ? Number.POSITIVE_INFINITY : Math.abs(size / dx);
  const perRow = dy === 0 ? Number.POSITIVE_INFINITY : Math.abs(size / dy);
  let nextColumn = dx === 0 ? Number.POSITIVE_INFINITY : ((column + (dx > 0 ? 1 : 0)) * size - x) / dx;
  let nextRow = dy === 0 ? Number.POSITIVE_INFINITY : ((row + (dy > 0 ? 1 : 0)) * size - y) / dy;
  let share = start;
  for (;;) {
    const leave = Math.min(nextColumn, nextRow, end);
    const near = data[column]!;
    const far = data[column + 1]!;
    const h00 = near[row]!;
    const h10 = far[row]!;
    const h01 = near[row + 1]!;
    const h11 = far[row + 1]!;
    if (Math.min(z + dz * share, z + dz * leave) <= Math.max(h00, h10, h01, h11)) {
      // The diagonal runs between the two corners that the triangles share; the nearer triangle comes first.
      const u = (x + dx * share) / size - column;
      const v = (y + dy * share) / size - row;
      const upperFirst = u + v > 1;
      for (let pass = 0; pass < 2; pass++) {
        const upper = (pass === 0) === upperFirst;
        const riseX = (upper ? h11 - h01 : h10 - h00) / size;
        const riseY = (upper ? h11 - h10 : h01 - h00) / size;
        const base = upper
          ? h11 - riseX * (column + 1) * size - riseY * (row + 1) * size
          : h00 - riseX * column * size - riseY * row * size;
        const closing = dz - riseX * dx - riseY * dy;
        if (Math.abs(closing) < 1e-12) continue;
        const hit = (riseX * x + riseY * y + base - z) / closing;
        if (hit < share - 1e-9 || hit > leave + 1e-9) continue;
        const side = (x + dx * hit) / size - column + (y + dy * hit) / size - row;
        if (upper ? side < 1 - 1e-9 : side > 1 + 1e-9) continue;
        const scale = 1 / Math.sqrt(riseX * riseX + riseY * riseY + 1);
        met.share = hit;
        met.nx = -riseX * scale;
        met.ny = -riseY * scale;
        met.nz = scale;
        if (crossed(met)) return;
      }
    }
    if (leave >= end) return;
    share = leave;
    if (nextColumn < nextRow) {
      column += stepColumn;
      nextColumn += perColumn;
      if (column < 0 || column >= columns) return;
    } else {
      row += stepRow;
      nextRow += perRow;
      if (row < 0 || row >= rows) return;
    }
  }
}
