import { Matrix4, type Mesh, type Object3D, Vector3 } from 'three';
import { visitVertices } from '../../../../models/kit/mesh-vertices';

/** In the root's own units: of each such square, seen from above, the lowest vertex is kept. */
const CELL = 0.12;
/** So many cells along each side make a patch, over which the ground is nearly a plane. */
const CELLS_IN_PATCH = 4;
/** Squares along the grid's side, beyond which it wraps: 15 units, twice the longest creature. */
const GRID = 128;

const toRoot = new Matrix4();
/** Which point each cell has, and which number each patch; −1 for none. */
const cells = new Int16Array(GRID * GRID);
const patches = new Int16Array(GRID * GRID);

function squareOf(x: number, z: number, side: number): number {
  return (Math.floor(x / side) & (GRID - 1)) * GRID + (Math.floor(z / side) & (GRID - 1));
}

/** The underside of a creature in one pose, in its root's frame. */
export class SupportCloud {
  count = 0;
  patchCount = 0;
  /** Only the first `count` are of this pose. */
  readonly points: Vector3[] = [];
  readonly patchOf: number[] = [];
  /** The lowest point of each patch. */
  readonly lowest: number[] = [];

  /** The world matrices are taken as they are. */
  measure(root: Object3D, meshes: readonly Mesh[]): void {
    this.count = 0;
    cells.fill(-1);
    toRoot.copy(root.matrixWorld).invert();
    visitVertices(meshes, this.addVertex, toRoot);
    this.sortIntoPatches();
  }

  private readonly addVertex = (vertex: Vector3): void => {
    const { points } = this;
    const cell = squareOf(vertex.x, vertex.z, CELL);
    const kept = cells[cell]!;
    if (kept < 0) {
      cells[cell] = this.count;
      points[this.count] ??= new Vector3();
      points[this.count++]!.copy(vertex);
    } else if (vertex.y < points[kept]!.y) points[kept]!.copy(vertex);
  };

  private sortIntoPatches(): void {
    const { points, lowest } = this;
    patches.fill(-1);
    this.patchCount = 0;
    for (let index = 0; index < this.count; index++) {
      const { x, y, z } = points[index]!;
      const square = squareOf(x, z, CELL * CELLS_IN_PATCH);
      const isNew = patches[square]! < 0;
      if (isNew) patches[square] = this.patchCount++;
      const patch = patches[square]!;
      if (isNew || y < points[lowest[patch]!]!.y) lowest[patch] = index;
      this.patchOf[index] = patch;
    }
  }
}
