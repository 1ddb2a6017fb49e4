import type { BufferGeometry } from 'three';
import { PointNumbers } from './triangle-soup';

/** Triangles that share a point belong together; the pieces are numbered in the order of their first triangles. */
interface ConnectedPieces {
  /** For each triangle. */
  readonly pieceOf: Int32Array;
  /** Triangles in each piece. */
  readonly sizes: readonly number[];
}

const known = new WeakMap<BufferGeometry, ConnectedPieces>();

/** Found once for each geometry: bending a shape does not change what hangs together. */
export function connectedPieces(geometry: BufferGeometry): ConnectedPieces {
  const count = Math.floor((geometry.index ?? geometry.getAttribute('position')).count / 3);
  let pieces = known.get(geometry);
  if (pieces?.pieceOf.length !== count) {
    pieces = findPieces(geometry, count);
    known.set(geometry, pieces);
  }
  return pieces;
}

function findPieces(geometry: BufferGeometry, count: number): ConnectedPieces {
  const { index } = geometry;
  const places = geometry.getAttribute('position');
  const parent = new Int32Array(count).map((_, triangle) => triangle);
  const rootOf = (triangle: number): number => {
    let at = triangle;
    while (parent[at] !== at) {
      parent[at] = parent[parent[at]!]!;
      at = parent[at]!;
    }
    return at;
  };
  const points = new PointNumbers(count);
  const firstAt: number[] = [];
  for (let corner = 0; corner < 3 * count; corner++) {
    const vertex = index ? index.getX(corner) : corner;
    const point = points.of(places.getX(vertex), places.getY(vertex), places.getZ(vertex));
    const triangle = Math.floor(corner / 3);
    const other = firstAt[point];
    if (other === undefined) firstAt[point] = triangle;
    else {
      const a = rootOf(triangle);
      const b = rootOf(other);
      parent[Math.max(a, b)] = Math.min(a, b);
    }
  }
  const pieceOf = new Int32Array(count);
  const sizes: number[] = [];
  for (let triangle = 0; triangle < count; triangle++) {
    const root = rootOf(triangle);
    const piece = root === triangle ? sizes.push(0) - 1 : pieceOf[root]!;
    pieceOf[triangle] = piece;
    sizes[piece]!++;
  }
  return { pieceOf, sizes };
}
