import { BufferGeometry, Float32BufferAttribute } from 'three';
import type { GroundGrid } from '../../engine/contracts/flat-terrain';
import { clamp } from '../../math/scalars';

/** The terrain grid of a flat further world. */
export interface HeightGrid extends GroundGrid {
  /** m */
  width: number;
  depth: number;
}

/** Heights are kept row by row along z: (segments + 1) × (depthSegments + 1) of them. */
type GridHeights = ArrayLike<number>;

/** A drawable ground; every cell is cut from its first corner to the opposite one, like the physics ground. */
export function heightGridGeometry(
  heights: GridHeights,
  {
    width = 288,
    depth = 288,
    segments = 72,
    depthSegments = 72,
  }: Partial<Pick<HeightGrid, 'width' | 'depth' | 'segments' | 'depthSegments'>> = {},
): BufferGeometry {
  const columns = segments + 1;
  const positions = new Float32Array(3 * columns * (depthSegments + 1));
  for (let point = 0; 3 * point < positions.length; point++) {
    positions[3 * point] = ((point % columns) / segments - 0.5) * width;
    positions[3 * point + 1] = heights[point] ?? 0;
    positions[3 * point + 2] = (Math.floor(point / columns) / depthSegments - 0.5) * depth;
  }
  const triangles: number[] = [];
  for (let row = 0; row < depthSegments; row++) {
    for (let column = 0; column < segments; column++) {
      const corner = row * columns + column;
      const below = corner + columns;
      triangles.push(corner, below, below + 1, corner, below + 1, corner + 1);
    }
  }
  const geometry = new BufferGeometry();
  geometry.setAttribute('position', new Float32BufferAttribute(positions, 3));
  geometry.setIndex(triangles);
  geometry.computeVertexNormals();
  return geometry;
}

/** The height of the drawn ground at a place; beyond the grid, that of its nearest edge. */
export function sampleHeightGrid(heights: GridHeights, x: number, z: number, grid: HeightGrid): number {
  const { half, halfZ, segments, depthSegments, cell } = grid;
  const east = clamp((x + half) / cell, 0, segments);
  const south = clamp((z + halfZ) / cell, 0, depthSegments);
  const column = Math.floor(east);
  const row = Math.floor(south);
  const u = east - column;
  const v = south - row;
  const corner = row * (segments + 1) + column;
  // On the last row and column the points beyond count for nothing.
  const a = heights[corner] ?? 0;
  const b = heights[corner + 1] ?? 0;
  const c = heights[corner + segments + 1] ?? 0;
  const d = heights[corner + segments + 2] ?? 0;
  return u <= v ? a + (c - a) * v + (d - c) * u : a + (b - a) * u + (d - b) * v;
}
