import { Box3, type Mesh, type Object3D, type SkinnedMesh, Vector3 } from 'three';
import { refreshWorldMatrices } from '../../../models/kit/world-matrices';

export interface VoxelSampling {
  /** Middles of the cells that the model's surface runs through, in the world. */
  pieces: Vector3[];
  /** Edge of a cell, m. */
  cell: number;
  bounds: Box3;
}

const SMALLEST_CELL = 0.32; // m
const MOST_ROUNDS = 14;
const COARSER = 1.18;
/** Samples along one side of a triangle. */
const FINEST = 8;
/** Cells along one axis, both ways from the middle of the world. */
const GRID = 65536;

const a = new Vector3();
const b = new Vector3();
const c = new Vector3();

/** Finds as many cubes as asked for that together look like the model. */
export function voxelizeMesh(model: Object3D, { maxPieces = 48 } = {}): VoxelSampling {
  const { corners, bounds } = worldTriangles(model);
  if (corners.length === 0) return { pieces: [], cell: SMALLEST_CELL, bounds };
  const { x, y, z } = bounds.getSize(a);
  let cell = Math.max(SMALLEST_CELL, Math.max(x, y, z) / 12);
  let marked = new Set<number>();
  for (let round = 1; round <= MOST_ROUNDS; round++) {
    const isLast = round === MOST_ROUNDS;
    marked = markCells(corners, cell, isLast ? Number.POSITIVE_INFINITY : maxPieces);
    if (marked.size <= maxPieces || isLast) break;
    cell *= COARSER;
  }
  const centres = [...marked].map((number) => centreOf(number, cell));
  const pieces =
    centres.length <= maxPieces
      ? centres
      : Array.from({ length: maxPieces }, (_, index) => centres[Math.floor((index * centres.length) / maxPieces)]!);
  return { pieces, cell, bounds };
}

/** Three corners for each triangle of every visible mesh. */
function worldTriangles(model: Object3D): { corners: Float64Array; bounds: Box3 } {
  refreshWorldMatrices(model);
  const meshes: { mesh: Mesh; count: number }[] = [];
  let total = 0;
  model.traverse((node) => {
    const mesh = node as Mesh;
    const positions = mesh.isMesh && mesh.visible ? mesh.geometry.getAttribute('position') : undefined;
    if (!positions) return;
    const count = 3 * Math.floor((mesh.geometry.index?.count ?? positions.count) / 3);
    meshes.push({ mesh, count });
    total += count;
  });
  const corners = new Float64Array(3 * total);
  const bounds = new Box3();
  let at = 0;
  for (const { mesh, count } of meshes) {
    (mesh as SkinnedMesh).skeleton?.update();
    const { index } = mesh.geometry;
    // Skinning is dear, and a vertex is the corner of some six triangles.
    const vertices = new Float64Array(3 * mesh.geometry.getAttribute('position').count);
    for (let vertex = 0; 3 * vertex < vertices.length; vertex++) {
      mesh
        .getVertexPosition(vertex, a)
        .applyMatrix4(mesh.matrixWorld)
        .toArray(vertices, 3 * vertex);
    }
    for (let corner = 0; corner < count; corner++) {
      a.fromArray(vertices, 3 * (index ? index.getX(corner) : corner));
      bounds.expandByPoint(a);
      a.toArray(corners, at);
      at += 3;
    }
  }
  return { corners, bounds };
}

/** In the order in which the surface meets them; stops when there are more than wanted. */
function markCells(corners: Float64Array, cell: number, limit: number): Set<number> {
  const marked = new Set<number>();
  for (let at = 0; at < corners.length; at += 9) {
    a.fromArray(corners, at);
    b.fromArray(corners, at + 3).sub(a);
    c.fromArray(corners, at + 6).sub(a);
    const area = crossLength() / 2;
    const steps = Math.min(FINEST, Math.max(1, Math.ceil((Math.sqrt(area) / cell) * 2)));
    for (let i = 0; i <= steps; i++) {
      for (let j = 0; j <= steps - i; j++) {
        const [u, v] = [i / steps, j / steps];
        marked.add(cellOf(a.x + b.x * u + c.x * v, a.y + b.y * u + c.y * v, a.z + b.z * u + c.z * v, cell));
      }
    }
    if (marked.size > limit) return marked;
  }
  return marked;
}

function crossLength(): number {
  return Math.hypot(b.y * c.z - b.z * c.y, b.z * c.x - b.x * c.z, b.x * c.y - b.y * c.x);
}

function cellOf(x: number, y: number, z: number, cell: number): number {
  const across = Math.floor(x / cell) + GRID / 2;
  const up = Math.floor(y / cell) + GRID / 2;
  const along = Math.floor(z / cell) + GRID / 2;
  return (along * GRID + up) * GRID + across;
}

function centreOf(number: number, cell: number): Vector3 {
  const across = number % GRID;
  const up = Math.floor(number / GRID) % GRID;
  const along = Math.floor(number / (GRID * GRID));
  return new Vector3(across, up, along).addScalar(0.5 - GRID / 2).multiplyScalar(cell);
}
