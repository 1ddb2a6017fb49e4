import type { ConvexData } from '../../../contracts/physics-host';

const GOLDEN = (1 + Math.sqrt(5)) / 2;

/** Twenty equal faces, corner by corner as they are drawn. */
export function icosahedron(radius: number): ConvexData {
  const near = radius / Math.hypot(1, GOLDEN);
  const far = GOLDEN * near;
  return {
    vertices: [
      [-near, far, 0],
      [near, far, 0],
      [-near, -far, 0],
      [near, -far, 0],
      [0, -near, far],
      [0, near, far],
      [0, -near, -far],
      [0, near, -far],
      [far, 0, -near],
      [far, 0, near],
      [-far, 0, -near],
      [-far, 0, near],
    ],
    // biome-ignore format: five triangles to a line read better than one number
    faces: [
      [0, 11, 5], [0, 5, 1], [0, 1, 7], [0, 7, 10], [0, 10, 11],
      [1, 5, 9], [5, 11, 4], [11, 10, 2], [10, 7, 6], [7, 1, 8],
      [3, 9, 4], [3, 4, 2], [3, 2, 6], [3, 6, 8], [3, 8, 9],
      [4, 9, 5], [2, 4, 11], [6, 2, 10], [8, 6, 7], [9, 8, 1],
    ],
  };
}
