/*
 * Finds a way over the map with a best-first search on a grid of 5 m cells. Each step is priced by
 * length, slope, lean, water and buildings; the cheapest link back is kept for every cell reached,
 * and following the links from the goal gives the route. Obstacles cost more but block nothing;
 * only the map's margin is closed.
 */
import { Vector3 } from 'three';
import type { FlatGame } from '../../../../src/engine/runtime/start/flat-game';
import { MinHeap } from '../../../../src/math/min-heap';
import type { PointXZ } from '../../../../src/math/vectors';

const CELL = 5; // m
const NEIGHBOURS = [-1, 0, 1].flatMap((i) => [-1, 0, 1].map((j) => [i, j] as const)).filter(([i, j]) => i || j);
/** Tracks roll over these. */
export const SOFT = new Set(['tree', 'chicken', 'enemy', 'nature-prop']);

const normal = new Vector3();

/** The way a driver would choose from the map: round water, cliffs and buildings where there is one. */
export function findRoute({ terrain, registry }: FlatGame, from: PointXZ, to: PointXZ): PointXZ[] {
  // Cells are numbered row by row. With half and halfZ at 100 there are 41 columns, and (-90, -95)
  // becomes 2 + 41 * 1 = 43, which placeOf turns back.
  const columns = Math.floor((2 * terrain.half) / CELL) + 1;
  const cellOf = ({ x, z }: PointXZ): number =>
    Math.round((x + terrain.half) / CELL) + columns * Math.round((z + terrain.halfZ) / CELL);
  const placeOf = (cell: number): PointXZ => ({
    x: (cell % columns) * CELL - terrain.half,
    z: Math.floor(cell / columns) * CELL - terrain.halfZ,
  });
  const built = new Set<number>();
  for (const { kind, air, pos } of registry.entities) {
    if (!air && !SOFT.has(kind))
      for (const [i, j] of [[0, 0], ...NEIGHBOURS] as const) built.add(cellOf(pos) + i + columns * j);
  }
  const effort = (a: PointXZ, b: PointXZ): number => {
    const length = Math.hypot(b.x - a.x, b.z - a.z);
    const height = terrain.heightWithDeck(b.x, b.z);
    const slope = Math.abs(height - terrain.heightWithDeck(a.x, a.z)) / length;
    // On a deck the lean of the ground below doesn't matter.
    const lean = height > terrain.terrainHeight(b.x, b.z) + 1 ? 0 : 1 - terrain.terrainNormal(b.x, b.z, normal).y;
    // A level, dry step of 5 m costs 5, at a slope of 0.5 it costs 30 before lean, and into a
    // built cell 45.
    return (
      length * (1 + 40 * slope ** 3 + 60 * lean ** 2 + 25 * Math.max(0, 0.5 - height) + (built.has(cellOf(b)) ? 8 : 0))
    );
  };

  const start = cellOf(from);
  const reached = new Map([[start, { cost: 0, before: start }]]);
  const open = new MinHeap<number>();
  const closed = new Set<number>();
  let cell: number | undefined = start;
  for (; cell !== undefined; cell = open.pop()) {
    // A cell is pushed again whenever a cheaper way to it turns up, so older entries must be
    // skipped here.
    if (closed.has(cell)) continue;
    closed.add(cell);
    const here = placeOf(cell);
    if (Math.hypot(to.x - here.x, to.z - here.z) < CELL) break;
    for (const [i, j] of NEIGHBOURS) {
      const there = { x: here.x + i * CELL, z: here.z + j * CELL };
      if (Math.abs(there.x) > terrain.half - 15 || Math.abs(there.z) > terrain.halfZ - 15) continue;
      const next = cellOf(there);
      const cost = (reached.get(cell)?.cost ?? 0) + effort(here, there);
      if (closed.has(next) || cost >= (reached.get(next)?.cost ?? Infinity)) continue;
      reached.set(next, { cost, before: cell });
      // The factor 1.5 pulls the search towards the goal, at the price that the route may not be
      // the very cheapest.
      open.push(next, cost + 1.5 * Math.hypot(to.x - there.x, to.z - there.z));
    }
  }
  const route = [{ x: to.x, z: to.z }];
  // Walks back from the cell where the search broke off, leaving out the start. If the open cells
  // ran out, cell is undefined and the route is the goal alone.
  for (; cell !== undefined && cell !== start; cell = reached.get(cell)?.before) route.unshift(placeOf(cell));
  return route;
}
