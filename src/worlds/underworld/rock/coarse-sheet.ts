import { lerp } from '../../../math/scalars';
import type { CaveSurface } from './cave-surface';
import { addRim, type RockVertices } from './sheet-geometry';

type Positions = Readonly<RockVertices['position']>;
type Corner = readonly [column: number, row: number];

/** A sheet's triangles in squares of several cells, for a look from afar. The border keeps all its points, so that no gap opens to a neighbour. */
export function addCoarseTriangles({ nx, ny, look }: CaveSurface, first: number, step: number, out: number[]): void {
  const stride = nx + 1;
  const back = stride * (ny + 1);
  for (let bottom = 0; bottom < ny; bottom += step) {
    for (let left = 0; left < nx; left += step) {
      const [right, top] = [Math.min(nx, left + step), Math.min(ny, bottom + step)];
      const outline = [
        ...side([right, bottom], [right, top], right === nx),
        ...side([right, top], [left, top], top === ny),
        ...side([left, top], [left, bottom], left === 0),
        ...side([left, bottom], [right, bottom], bottom === 0),
      ];
      // A fan from the corner next to the sheet's middle, which never lies on the border.
      const [hubColumn, hubRow] = [left + right < nx ? right : left, bottom + top < ny ? top : bottom];
      const hub = outline.findIndex(([column, row]) => column === hubColumn && row === hubRow);
      const points = [...outline.slice(hub), ...outline.slice(0, hub)].map(
        ([column, row]) => first + row * stride + column,
      );
      for (let point = 2; point < points.length; point++) {
        const [a, b, c] = [points[0]!, points[point - 1]!, points[point]!];
        out.push(a, b, c);
        if (look.slab) out.push(a + back, c + back, b + back);
      }
    }
  }
  if (look.slab) addRim({ nx, ny }, first, out);
}

/** The points from one corner up to the next, without that one. */
function side([column, row]: Corner, [endColumn, endRow]: Corner, isWhole: boolean): Corner[] {
  const length = isWhole ? Math.abs(endColumn - column) + Math.abs(endRow - row) : 1;
  const [across, up] = [Math.sign(endColumn - column), Math.sign(endRow - row)];
  return Array.from({ length }, (_, at) => [column + at * across, row + at * up]);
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
  for (let vertex = 0; vertex < vertices; vertex++) {
    const point = vertex % (stride * (ny + 1));
    const face = first + vertex - point;
    const [column, row] = [point % stride, Math.floor(point / stride)];
    const [left, bottom] = [column - (column % step), row - (row % step)];
    const [right, top] = [Math.min(nx, left + step), Math.min(ny, bottom + step)];
    const [across, up] = [(column - left) / (right - left || 1), (row - bottom) / (top - bottom || 1)];
    let squared = 0;
    for (let axis = 0; axis < 3; axis++) {
      const at = (x: number, y: number): number => positions[3 * (face + y * stride + x) + axis]!;
      const level = lerp(
        lerp(at(left, bottom), at(right, bottom), across),
        lerp(at(left, top), at(right, top), across),
        up,
      );
      squared += (at(column, row) - level) ** 2;
    }
    greatest = Math.max(greatest, squared);
  }
  return Math.sqrt(greatest);
}
