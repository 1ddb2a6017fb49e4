import { lerp } from '../../../math/scalars';
import type { CaveSurface } from './cave-surface';
import { addRim, type RockVertices, type SheetForm } from './sheet-geometry';

type Positions = Readonly<RockVertices['position']>;

/** A sheet's triangles in squares of several cells, for a look from afar. The border keeps all its points, so that no gap opens to a neighbour. */
export function addCoarseTriangles({ nx, ny, look }: SheetForm, step: number, out: number[]): void {
  const stride = nx + 1;
  const back = stride * (ny + 1);
  for (let bottom = 0; bottom < ny; bottom += step) {
    for (let left = 0; left < nx; left += step) {
      const right = Math.min(nx, left + step);
      const top = Math.min(ny, bottom + step);
      const vertex = (column: number, row: number): number => row * stride + column;
      const outline: number[] = [];
      addSide(outline, vertex(right, bottom), vertex(right, top), right === nx && stride);
      addSide(outline, vertex(right, top), vertex(left, top), top === ny && -1);
      addSide(outline, vertex(left, top), vertex(left, bottom), left === 0 && -stride);
      addSide(outline, vertex(left, bottom), vertex(right, bottom), bottom === 0 && 1);
      // A fan from the corner next to the sheet's middle, which never lies on the border.
      const a = vertex(left + right < nx ? right : left, bottom + top < ny ? top : bottom);
      const hub = outline.indexOf(a);
      for (let point = 2; point < outline.length; point++) {
        const b = outline[(hub + point - 1) % outline.length]!;
        const c = outline[(hub + point) % outline.length]!;
        out.push(a, b, c);
        if (look.slab) out.push(a + back, c + back, b + back);
      }
    }
  }
  if (look.slab) addRim({ nx, ny }, out);
}

/** The vertices from one corner up to the next, without that one: all of a border, whose neighbours lie so far apart. */
function addSide(outline: number[], from: number, to: number, apart: number | false): void {
  for (let vertex = from; vertex !== to; vertex += apart || to - from) outline.push(vertex);
}

/** How far any of a sheet's drawn points lies off its square of so many cells, m. */
export function coarseError(
  { nx, ny, vertices }: CaveSurface,
  first: number,
  step: number,
  positions: Positions,
): number {
  const stride = nx + 1;
  let greatest = 0;
  // No lists and no closures here: a cave has half a million points.
  for (let vertex = 0; vertex < vertices; vertex++) {
    const point = vertex % (stride * (ny + 1));
    const column = point % stride;
    const row = (point - column) / stride;
    const left = column - (column % step);
    const bottom = row - (row % step);
    const right = Math.min(nx, left + step);
    const top = Math.min(ny, bottom + step);
    const across = (column - left) / (right - left || 1);
    const up = (row - bottom) / (top - bottom || 1);
    const face = first + vertex - point;
    const low = face + bottom * stride;
    const high = face + top * stride;
    let squared = 0;
    for (let axis = 0; axis < 3; axis++) {
      const lowLevel = lerp(positions[3 * (low + left) + axis]!, positions[3 * (low + right) + axis]!, across);
      const highLevel = lerp(positions[3 * (high + left) + axis]!, positions[3 * (high + right) + axis]!, across);
      squared += (positions[3 * (first + vertex) + axis]! - lerp(lowLevel, highLevel, up)) ** 2;
    }
    greatest = Math.max(greatest, squared);
  }
  return Math.sqrt(greatest);
}
