import { Box3, type Mesh, type Object3D, type SkinnedMesh, Vector3 } from 'three';
import { refreshWorldMatrices } from '../../../models/kit/world-matrices';

const SMALLEST_CELL = 0.32; // m
const MOST_ROUNDS = 14;
const COARSER = 1.18;
/** Samples along one side of a triangle. */
const FINEST = 8;
/** Cells along the model's longest side at the first try. */
const FIRST_CELLS = 12;
/** Cells along each axis of the block that holds the model, with room for its ends lying inside cells. */
const GRID = FIRST_CELLS + 4;

const a = new Vector3();
const isMarked = new Uint8Array(GRID ** 3);
/** The block's first cell, counted from the middle of the world. */
const first = new Vector3();

/** Finds as many cubes as asked for that together look like the model: their middles in the world, and their edge in m. */
export function voxelizeMesh(model: Object3D, { maxPieces = 48 } = {}) {
  const { corners, bounds } = worldTriangles(model);
  if (corners.length === 0) return { pieces: [], cell: SMALLEST_CELL, bounds };
  const { x, y, z } = bounds.getSize(a);
  let cell = Math.max(SMALLEST_CELL, Math.max(x, y, z) / FIRST_CELLS);
  let marked: number[] = [];
  for (let round = 1; round <= MOST_ROUNDS; round++) {
    const isLast = round === MOST_ROUNDS;
    first.copy(bounds.min).divideScalar(cell).floor().subScalar(1);
    marked = markCells(corners, cell, isLast ? Number.POSITIVE_INFINITY : maxPieces);
    if (marked.length <= maxPieces || isLast) break;
    cell *= COARSER;
  }
  const centres = marked.map((number) => centreOf(number, cell));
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
  let at = 0;
  for (const { mesh, count } of meshes) {
    (mesh as SkinnedMesh).skeleton?.update();
    const { index } = mesh.geometry;
    // Skinning is dear, and a vertex is the corner of some six triangles.
    const vertices = new Float64Array(3 * mesh.geometry.getAttribute('position').count);
    for (let vertex = 0; 3 * vertex < vertices.length; vertex++) {
      const { x, y, z } = mesh.getVertexPosition(vertex, a).applyMatrix4(mesh.matrixWorld);
      vertices[3 * vertex] = x;
      vertices[3 * vertex + 1] = y;
      vertices[3 * vertex + 2] = z;
    }
    for (let corner = 0; corner < count; corner++) {
      const from = 3 * (index ? index.getX(corner) : corner);
      for (let axis = 0; axis < 3; axis++) corners[at++] = vertices[from + axis]!;
    }
  }
  return { corners, bounds: new Box3().setFromArray(corners) };
}

/**
 * In the order in which the surface meets them; stops when there are more than wanted. A creature's death runs this
 * over thousands of triangles a dozen times within one step, so it works on plain numbers.
 */
function markCells(corners: Float64Array, cell: number, limit: number): number[] {
  const marked: number[] = [];
  isMarked.fill(0);
  for (let at = 0; at < corners.length && marked.length <= limit; at += 9) {
    const x = corners[at]!;
    const y = corners[at + 1]!;
    const z = corners[at + 2]!;
    const ux = corners[at + 3]! - x;
    const uy = corners[at + 4]! - y;
    const uz = corners[at + 5]! - z;
    const vx = corners[at + 6]! - x;
    const vy = corners[at + 7]! - y;
    const vz = corners[at + 8]! - z;
    const area = Math.sqrt((uy * vz - uz * vy) ** 2 + (uz * vx - ux * vz) ** 2 + (ux * vy - uy * vx) ** 2) / 2;
    const steps = Math.min(FINEST, Math.max(1, Math.ceil((Math.sqrt(area) / cell) * 2)));
    for (let i = 0; i <= steps; i++) {
      for (let j = 0; j <= steps - i; j++) {
        const u = i / steps;
        const v = j / steps;
        const across = Math.floor((x + ux * u + vx * v) / cell) - first.x;
        const up = Math.floor((y + uy * u + vy * v) / cell) - first.y;
        const along = Math.floor((z + uz * u + vz * v) / cell) - first.z;
        const number = ((along * GRID + up) * GRID + across) | 0;
        if (isMarked[number]) continue;
        isMarked[number] = 1;
        marked.push(number);
      }
    }
  }
  return marked;
}

function centreOf(number: number, cell: number): Vector3 {
  const across = number % GRID;
  const up = Math.floor(number / GRID) % GRID;
  const along = Math.floor(number / (GRID * GRID));
  return new Vector3(across, up, along).add(first).addScalar(0.5).multiplyScalar(cell);
}
