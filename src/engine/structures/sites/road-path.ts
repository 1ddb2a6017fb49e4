import { MinHeap } from '../../../math/min-heap';
import type { Point3, PointXZ } from '../../../math/vectors';

interface RoadMap {
  height(x: number, z: number): number;
  /** Half the map's width and depth, m. */
  half: number;
  halfZ: number;
  blocked?(x: number, z: number): boolean;
  railBlocked?(x: number, z: number): boolean;
}

const CELL = 10; // m
const LOWEST = 3;
const LOWEST_GOAL = 3.2;
/** A road ends this near its target. */
const ARRIVED = 18;
const STEEPEST = 0.65; // between two cells
const STEEPEST_METRE = 0.67;
/** How dearly a climb is bought: the square of the slope, this many times over. */
const SLOPE_COST = 14;

const nearStraightRail = (x: number): boolean => Math.abs(x + 92) < 26;

/** The cheapest way for a dirt road over passable ground; undefined when there is none. */
export function findRoadPath(from: PointXZ, to: PointXZ, map: RoadMap): (PointXZ | Point3)[] | undefined {
  const cells = new RoadCells(map);
  const goals = cells.goalsNear(to);
  const start = cells.cellAt(from);
  const costs = new Float64Array(cells.count).fill(Number.POSITIVE_INFINITY);
  const previous = new Int32Array(cells.count).fill(-1);
  const closed = new Uint8Array(cells.count);
  const open = new MinHeap<number>();
  costs[start] = 0;
  open.push(start, 0);
  for (let cell = open.pop(); cell !== undefined; cell = open.pop()) {
    if (closed[cell]) continue;
    closed[cell] = 1;
    if (goals.has(cell)) return [from, ...cells.trace(cell, previous)];
    for (const neighbour of cells.neighbours(cell)) {
      if (closed[neighbour]) continue;
      const cost = costs[cell]! + cells.stepCost(cell, neighbour);
      if (cost >= costs[neighbour]! || !cells.isPassable(cell, neighbour)) continue;
      costs[neighbour] = cost;
      previous[neighbour] = cell;
      open.push(neighbour, cost + cells.distanceLeft(neighbour, to));
    }
  }
  return undefined;
}

/** The map as squares of ten metres. */
class RoadCells {
  private readonly columns: number;
  private readonly rows: number;
  private readonly heights: Float64Array;
  /** 1 where a road may pass, 2 where not, 0 while nobody has asked. */
  private readonly verdicts: Uint8Array;

  constructor(private readonly map: RoadMap) {
    this.columns = Math.floor((2 * map.half - CELL) / CELL) + 1;
    this.rows = Math.floor((2 * map.halfZ - CELL) / CELL) + 1;
    this.heights = new Float64Array(this.count).fill(Number.NaN);
    this.verdicts = new Uint8Array(this.count);
  }

  get count(): number {
    return this.columns * this.rows;
  }

  cellAt({ x, z }: PointXZ): number {
    const column = Math.round((x + this.map.half - CELL / 2) / CELL);
    const row = Math.round((z + this.map.halfZ - CELL / 2) / CELL);
    return row * this.columns + column;
  }

  goalsNear(target: PointXZ): Set<number> {
    const middle = this.cellAt(target);
    const goals = new Set<number>();
    for (let row = -1; row <= 1; row++) {
      for (let column = -1; column <= 1; column++) {
        const cell = middle + row * this.columns + column;
        if (cell < 0 || cell >= this.heights.length) continue;
        const isNear = Math.abs(this.x(cell) - target.x) < ARRIVED && Math.abs(this.z(cell) - target.z) < ARRIVED;
        if (isNear && this.height(cell) > LOWEST_GOAL) goals.add(cell);
      }
    }
    return goals;
  }

  neighbours(cell: number): number[] {
    const column = cell % this.columns;
    const row = Math.floor(cell / this.columns);
    const found: number[] = [];
    for (let z = Math.max(0, row - 1); z <= Math.min(this.rows - 1, row + 1); z++) {
      for (let x = Math.max(0, column - 1); x <= Math.min(this.columns - 1, column + 1); x++) {
        if (x !== column || z !== row) found.push(z * this.columns + x);
      }
    }
    return found;
  }

  /** Infinite when no road can be built there. Whether the way itself is passable takes longer to find out. */
  stepCost(from: number, to: number): number {
    if (!this.isOpen(to)) return Number.POSITIVE_INFINITY;
    const length = this.length(from, to);
    const slope = Math.abs(this.height(to) - this.height(from)) / length;
    return slope > STEEPEST ? Number.POSITIVE_INFINITY : length * (1 + SLOPE_COST * slope * slope);
  }

  distanceLeft(cell: number, to: PointXZ): number {
    return Math.max(0, Math.hypot(this.x(cell) - to.x, this.z(cell) - to.z) - ARRIVED);
  }

  trace(goal: number, previous: Int32Array): Point3[] {
    const path: Point3[] = [];
    for (let cell = goal; cell >= 0; cell = previous[cell]!) {
      path.push({ x: this.x(cell), y: this.height(cell), z: this.z(cell) });
    }
    return path.reverse();
  }

  private isOpen(cell: number): boolean {
    if (this.verdicts[cell] === 0) {
      const { blocked, railBlocked = nearStraightRail } = this.map;
      const x = this.x(cell);
      const z = this.z(cell);
      const isOpen = this.height(cell) >= LOWEST && !railBlocked(x, z) && !blocked?.(x, z);
      this.verdicts[cell] = isOpen ? 1 : 2;
    }
    return this.verdicts[cell] === 1;
  }

  /** No water and no step on the way, metre by metre. */
  isPassable(from: number, to: number): boolean {
    const length = this.length(from, to);
    const x0 = this.x(from);
    const z0 = this.z(from);
    const dx = (this.x(to) - x0) / length;
    const dz = (this.z(to) - z0) / length;
    let before = this.height(from);
    for (let metre = 1; metre <= length; metre++) {
      const height = this.map.height(x0 + dx * metre, z0 + dz * metre);
      if (height < LOWEST || Math.abs(height - before) > STEEPEST_METRE) return false;
      before = height;
    }
    return true;
  }

  private length(from: number, to: number): number {
    return Math.hypot(this.x(to) - this.x(from), this.z(to) - this.z(from));
  }

  private height(cell: number): number {
    const known = this.heights[cell]!;
    if (!Number.isNaN(known)) return known;
    this.heights[cell] = this.map.height(this.x(cell), this.z(cell));
    return this.heights[cell]!;
  }

  private x(cell: number): number {
    return -this.map.half + CELL / 2 + CELL * (cell % this.columns);
  }

  private z(cell: number): number {
    return -this.map.halfZ + CELL / 2 + CELL * Math.floor(cell / this.columns);
  }
}
