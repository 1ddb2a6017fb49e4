import { Vector4 } from 'three';
import { clamp } from '../../../math/scalars';
import type { GroundGrid } from '../../contracts/flat-terrain';

/** Places on the grid are given in cells from its first point, to the east and to the south; its edge goes on for ever. */

/** The height on the triangle that the terrain draws there. `heights` lie row by row. */
export function gridHeight(
  heights: Float32Array,
  segments: number,
  depthSegments: number,
  east: number,
  south: number,
): number {
  const column = clamp(Math.floor(east), 0, segments - 1);
  const row = clamp(Math.floor(south), 0, depthSegments - 1);
  const u = clamp(east - column, 0, 1);
  const v = clamp(south - row, 0, 1);
  const node = row * (segments + 1) + column;
  const a = heights[node]!;
  const d = heights[node + segments + 2]!;
  if (u <= v) {
    const c = heights[node + segments + 1]!;
    return a + (c - a) * v + (d - c) * u;
  }
  const b = heights[node + 1]!;
  return a + (b - a) * u + (d - b) * v;
}

/** Turns a place (x, z) into the coordinates of a texture with a grid point in the middle of each texel: factors, then offsets. */
export function gridFrame({ half, halfZ, segments, depthSegments }: GroundGrid): Vector4 {
  return new Vector4(
    segments / (2 * half * (segments + 1)),
    depthSegments / (2 * halfZ * (depthSegments + 1)),
    0.5,
    0.5,
  );
}

/** The index of that triangle: two for each cell, row by row. */
export function gridFace(segments: number, depthSegments: number, east: number, south: number): number {
  const column = clamp(Math.floor(east), 0, segments - 1);
  const row = clamp(Math.floor(south), 0, depthSegments - 1);
  const isFirst = clamp(east - column, 0, 1) <= clamp(south - row, 0, 1);
  return 2 * (row * segments + column) + (isFirst ? 0 : 1);
}
