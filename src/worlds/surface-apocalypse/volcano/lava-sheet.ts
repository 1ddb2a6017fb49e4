import { BufferAttribute, BufferGeometry, Mesh, type ShaderMaterial, Vector3 } from 'three';
import { flatLength, lerp } from '../../../math/scalars';
import type { SummitFrame } from '../summit-frame';
import { FLOW_DEPTH, type LavaPath, type LavaPoint } from './lava-paths';
import type { VolcanoPlan } from './volcano-plan';

/** A vertex on the chart. */
interface LavaVertex {
  x: number;
  z: number;
  /** How far the lava has come, m. */
  travel: number;
  /** Metres from a flow's middle; and 0 at its bank to 1 in its middle, or the strength of a glow. */
  aside: number;
  inside: number;
  /** Its surface over ground of that height. */
  surface(ground: number): number;
}

export interface LavaGrid {
  vertices: LavaVertex[];
  triangles: number[];
}

const LAKE = { cells: 28, cell: 2.5 /* m */ };
/**
 * A channel's bed leaves the crater metres under the lake, whose edge would hang in the air. So the lake grows shallower
 * by `grade` with each metre, until it lies on the ground `end` metres inside the rim.
 */
const SPILLWAY = { grade: 0.6, end: 3 };
/** Shares of its width at which a flow has vertices: with fewer it would bridge the ground's own points. */
const RIBS = [-1, -0.5, 0, 0.5, 1];
/** The material frays the banks, so the ribbon is wider than the flow. */
const FRAY = 1.2;

const place = new Vector3();

/** Two triangles for each cell of a grid of vertices that begins at `first`, row by row. */
function gridTriangles(first: number, columns: number, rows: number): number[] {
  const triangles: number[] = [];
  for (let row = 1; row < rows; row++) {
    for (let column = 1; column < columns; column++) {
      const corner = first + row * columns + column;
      const above = corner - columns;
      triangles.push(above - 1, corner - 1, corner, above - 1, corner, above);
    }
  }
  return triangles;
}

/** A square; the material cuts the shore out of it. It is level but for its spillways into the channels. */
export function lakeGrid({ site, lavaLevel, rim }: VolcanoPlan): LavaGrid {
  const side = LAKE.cells + 1;
  const vertices = Array.from({ length: side * side }, (_, index) => {
    const x = ((index % side) - LAKE.cells / 2) * LAKE.cell;
    const z = (Math.floor(index / side) - LAKE.cells / 2) * LAKE.cell;
    const travel = flatLength(x, z);
    const toRim = rim(Math.atan2(x, z)) - travel;
    const deepest = FLOW_DEPTH + SPILLWAY.grade * Math.max(0, toRim - SPILLWAY.end);
    const surface = (ground: number): number => Math.min(lavaLevel, ground + deepest);
    return { x: site.x + x, z: site.z + z, travel, aside: 0, inside: 1, surface };
  });
  return { vertices, triangles: gridTriangles(0, side, side) };
}

/** An unbroken ribbon along a path, `ribs` vertices wide. */
export function addRibbon(
  { vertices, triangles }: LavaGrid,
  points: readonly LavaPoint[],
  ribs: number,
  shape: (point: number, rib: number) => Pick<LavaVertex, 'aside' | 'inside' | 'surface'>,
): void {
  if (points.length < 2) return;
  triangles.push(...gridTriangles(vertices.length, ribs, points.length));
  points.forEach(({ x, z, distance }, index) => {
    // Over several points, or a wide ribbon would fold in the path's small swerves.
    const behind = points[Math.max(0, index - 3)]!;
    const ahead = points[Math.min(points.length - 1, index + 3)]!;
    const length = flatLength(ahead.x - behind.x, ahead.z - behind.z);
    for (let rib = 0; rib < ribs; rib++) {
      const { aside, inside, surface } = shape(index, rib);
      vertices.push({
        x: x + (aside * (ahead.z - behind.z)) / length,
        z: z - (aside * (ahead.x - behind.x)) / length,
        travel: distance,
        aside,
        inside,
        surface,
      });
    }
  });
}

/** Each flow leaves the lake at its level and ends in a tongue. */
export function flowGrid({ lavaLevel }: VolcanoPlan, paths: readonly LavaPath[]): LavaGrid {
  const grid: LavaGrid = { vertices: [], triangles: [] };
  const draped = (ground: number): number => ground + FLOW_DEPTH;
  const fromLake = (ground: number): number => Math.max(draped(ground), lavaLevel);
  for (const { points } of paths) {
    addRibbon(grid, points, RIBS.length, (index, rib) => {
      const share = RIBS[rib]!;
      const body = Math.sqrt(Math.min(1, (points.length - 1 - index) / 3));
      return {
        aside: share * FRAY * points[index]!.width * lerp(0.6, 1, body),
        inside: (1 - share * share) * body,
        surface: index === 0 ? fromLake : draped,
      };
    });
  }
  return grid;
}

/** The lake, the flows or their glow, as it is drawn. It is in the scene from the start, so that its shader is ready. */
export class LavaSheet {
  readonly mesh: Mesh<BufferGeometry, ShaderMaterial>;
  private vertices: readonly LavaVertex[] = [];

  constructor(
    material: ShaderMaterial,
    private readonly frame: SummitFrame,
  ) {
    this.mesh = new Mesh(new BufferGeometry(), material);
    this.pour({ vertices: [], triangles: [] });
  }

  pour({ vertices, triangles }: LavaGrid): void {
    const { geometry } = this.mesh;
    const add = (name: string, size: number, values: (vertex: LavaVertex) => number[]): void =>
      void geometry.setAttribute(name, new BufferAttribute(new Float32Array(vertices.flatMap(values)), size));
    this.vertices = vertices;
    geometry.dispose();
    geometry.setIndex(triangles);
    add('position', 3, () => [0, 0, 0]);
    add('chart', 3, ({ x, z }) => [x, 0, z]);
    add('travel', 1, ({ travel }) => [travel]);
    add('bank', 2, ({ aside, inside }) => [aside, inside]);
    add('bed', 1, () => [Number.NaN]);
    this.reproject();
    this.mesh.visible = vertices.length > 0;
  }

  setTime(seconds: number): void {
    this.mesh.material.uniforms.time!.value = seconds;
  }

  /** Follows the craters that have come since; true when there were any. */
  reproject(): boolean {
    const { frame, vertices } = this;
    const { geometry } = this.mesh;
    const { position, chart, bed } = geometry.attributes as Record<'position' | 'chart' | 'bed', BufferAttribute>;
    let hasMoved = false;
    for (let index = 0; index < vertices.length; index++) {
      const { x, z, surface } = vertices[index]!;
      const ground = Math.fround(frame.height(x, z));
      if (ground === bed.getX(index)) continue;
      hasMoved = true;
      const y = surface(ground);
      frame.chartToFrame(x, y, z, place);
      position.setXYZ(index, place.x, place.y, place.z);
      chart.setY(index, y);
      bed.setX(index, ground);
    }
    if (!hasMoved) return false;
    position.needsUpdate = chart.needsUpdate = bed.needsUpdate = true;
    geometry.computeBoundingSphere();
    return true;
  }
}
