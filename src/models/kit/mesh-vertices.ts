import { type BufferGeometry, InstancedMesh, Matrix4, type Mesh, Vector3 } from 'three';

export interface SupportGap {
  /** m between the ground and the vertex nearest to it; +∞ without vertices. */
  minGap: number;
  vertices: number;
}

/** A shape, and where it stands in some frame. */
export interface PlacedGeometry {
  readonly geometry: BufferGeometry;
  readonly matrix: Matrix4;
}

const placement = new Matrix4();
const vertex = new Vector3();

/**
 * Calls `visit` with every vertex of every mesh and instance, in one reused vector: in the world, or in the frame that
 * `fromWorld` leads into. The world matrices are taken as they are.
 */
export function visitVertices(meshes: readonly Mesh[], visit: (vertex: Vector3) => void, fromWorld?: Matrix4): void {
  for (const mesh of meshes) {
    const { array, count } = mesh.geometry.getAttribute('position');
    const instanced = mesh instanceof InstancedMesh ? mesh : undefined;
    for (let instance = 0; instance < (instanced?.count ?? 1); instance++) {
      if (instanced) instanced.getMatrixAt(instance, placement);
      else placement.identity();
      placement.premultiply(mesh.matrixWorld);
      if (fromWorld) placement.premultiply(fromWorld);
      for (let at = 0; at < 3 * count; at += 3) visit(vertex.fromArray(array, at).applyMatrix4(placement));
    }
  }
}

/** Every vertex where its matrix puts it, as a vector of its own. */
export function placedVertices(pieces: readonly PlacedGeometry[]): Vector3[] {
  return pieces.flatMap(({ geometry, matrix }) => {
    const positions = geometry.getAttribute('position');
    return Array.from({ length: positions.count }, (_, index) =>
      new Vector3().fromBufferAttribute(positions, index).applyMatrix4(matrix),
    );
  });
}

/** `gapAt` tells how far a point of the world lies above the ground, m; the ground may have any shape. */
export function smallestGap(meshes: readonly Mesh[], gapAt: (point: Vector3) => number): SupportGap {
  const support = { minGap: Infinity, vertices: 0 };
  visitVertices(meshes, (point) => {
    support.minGap = Math.min(support.minGap, gapAt(point));
    support.vertices++;
  });
  return support;
}

export function centroidOf(points: readonly Vector3[]): Vector3 {
  return points.reduce((sum, point) => sum.add(point), new Vector3()).divideScalar(points.length);
}
