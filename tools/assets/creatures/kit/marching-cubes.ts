/// <reference path="./meshopt-simplifier.d.ts" />
import { Box3, Vector3 } from 'three';
import { MeshoptSimplifier } from 'three/addons/libs/meshopt_simplifier.module.js';
import { triTable } from 'three/addons/objects/MarchingCubes.js';
import { type Flesh, OUTSIDE } from './flesh.ts';

// `simplify` runs synchronously and needs its WebAssembly loaded, so importers wait here.
await MeshoptSimplifier.ready;

/** Added to the field near its surface: positive dents it. */
export type Relief = (x: number, y: number, z: number) => number;

/**
 * Samples lie x first, then y, then z: index (z * counts.y + y) * counts.x + x.
 */
interface Grid {
  origin: Vector3;
  counts: Vector3;
  cell: number;
  values: Float32Array;
}

/** Cells around a lump that are sampled too, so that no surface meets the rim of its box. */
const MARGIN = 3;
/** A cube's corners as x, y, z, and its edges as first corner and axis, in the order of the triangle table. */
const CORNERS = ['000', '100', '110', '010', '001', '101', '111', '011'].map((digits) => [...digits].map(Number));
/**
 * Each edge runs from its first corner up the axis, so cubes that share an edge name it alike.
 * Edge 2 goes from corner 3 along x to corner 2.
 */
const EDGE_CORNERS = [0, 1, 3, 0, 4, 5, 7, 4, 0, 1, 2, 3];
const EDGE_AXES = [0, 1, 0, 1, 0, 1, 0, 1, 2, 2, 2, 2];

/** The flesh's surface, thinned out to a number of triangles. Not every position is used. */
export function surfaceOf(flesh: Flesh, cell: number, triangles: number, relief?: Relief) {
  const { positions, corners } = march(sample(flesh, cell, relief));
  // Three corners a triangle, and never more than there are. The error limit of 1 is as large as
  // the mesh itself, so in practice the count decides.
  const wanted = Math.min(3 * triangles, corners.length);
  const [kept] = MeshoptSimplifier.simplify(corners, positions, 3, wanted, 1, ['Regularize']);
  return { positions, corners: kept };
}

function sample(flesh: Flesh, cell: number, relief?: Relief): Grid {
  const bounds = new Box3();
  // Cuts only take flesh away, so they need not widen the grid.
  for (const lump of flesh.lumps) if (lump.bone) bounds.union(lump.bounds);
  // Widens `bounds` itself, so the size taken below includes the margin.
  const origin = bounds.expandByScalar((MARGIN + 1) * cell).min;
  // One more sample than cells: 10.2 cells round up to 11 and need 12 samples.
  const counts = bounds.getSize(new Vector3()).divideScalar(cell).ceil().addScalar(1);
  const values = new Float32Array(counts.x * counts.y * counts.z).fill(OUTSIDE);
  for (const lump of flesh.lumps) {
    // Visits only the samples near the lump. The clamps keep a cut that reaches beyond the grid
    // from writing outside it; `high` is exclusive.
    const low = lump.bounds.min.clone().sub(origin).divideScalar(cell).floor().subScalar(MARGIN).max(new Vector3());
    const high = lump.bounds.max.clone().sub(origin).divideScalar(cell).ceil().addScalar(MARGIN).min(counts);
    for (let z = low.z; z < high.z; z++) {
      for (let y = low.y; y < high.y; y++) {
        for (let x = low.x, at = (z * counts.y + y) * counts.x + x; x < high.x; x++, at++) {
          values[at] = lump.join(values[at]!, origin.x + x * cell, origin.y + y * cell, origin.z + z * cell);
        }
      }
    }
  }
  // Only samples within three cells of the surface get relief. The index is taken apart again: in
  // a grid of 10 by 10 by 10, 234 is x 4, y 3, z 2.
  for (let at = 0; relief && at < values.length; at++) {
    if (Math.abs(values[at]!) > MARGIN * cell) continue;
    const x = at % counts.x;
    const y = Math.floor(at / counts.x) % counts.y;
    const z = Math.floor(at / (counts.x * counts.y));
    values[at]! += relief(origin.x + x * cell, origin.y + y * cell, origin.z + z * cell);
  }
  return { origin, counts, cell, values };
}

/** One vertex for each edge of the grid that the surface crosses. */
function march({ origin, counts, cell, values }: Grid): { positions: Float32Array; corners: Uint32Array } {
  const strides = [1, counts.x, counts.x * counts.y];
  const offsets = CORNERS.map(([x, y, z]) => x! + y! * strides[1]! + z! * strides[2]!);
  const positions: number[] = [];
  const corners: number[] = [];
  const vertexOfEdge = new Map<number, number>();
  const vertexOn = (edge: number, x: number, y: number, z: number, cube: number): number => {
    const corner = EDGE_CORNERS[edge]!;
    const axis = EDGE_AXES[edge]!;
    const start = cube + offsets[corner]!;
    // Start sample and axis identify an edge, so neighbouring cubes reuse its vertex and the
    // surface stays joined.
    const known = vertexOfEdge.get(3 * start + axis);
    if (known !== undefined) return known;
    // Where the field passes zero, taken as linear: from -0.1 to 0.3 it is 0.25 of the way. The
    // ends lie on different sides of zero, so the divisor is not 0.
    const share = values[start]! / (values[start]! - values[start + strides[axis]!]!);
    [x, y, z].forEach((index, along) => {
      const cells = index + CORNERS[corner]![along]! + (along === axis ? share : 0);
      positions.push(origin.getComponent(along) + cell * cells);
    });
    // The map's size is the number of vertices so far, and thus the new one's index.
    vertexOfEdge.set(3 * start + axis, vertexOfEdge.size);
    return vertexOfEdge.size - 1;
  };
  for (let z = 0; z < counts.z - 1; z++) {
    for (let y = 0; y < counts.y - 1; y++) {
      for (let x = 0, cube = (z * counts.y + y) * counts.x; x < counts.x - 1; x++, cube++) {
        // A cube's corners are at most √3 cells apart, so a first corner six cells from the
        // surface leaves ample slack to skip the cube.
        if (Math.abs(values[cube]!) > 2 * MARGIN * cell) continue;
        let outside = 0;
        // One bit for each corner outside; a value of exactly 0 counts as inside.
        for (let corner = 0; corner < 8; corner++) if (values[cube + offsets[corner]!]! > 0) outside |= 1 << corner;
        // The table holds 16 entries a case, ended by -1. With only corner 0 outside, reading
        // starts at entry 16; cubes wholly inside or outside add nothing.
        for (let at = 16 * outside; triTable[at] !== -1; at++) corners.push(vertexOn(triTable[at]!, x, y, z, cube));
      }
    }
  }
  return { positions: new Float32Array(positions), corners: new Uint32Array(corners) };
}
