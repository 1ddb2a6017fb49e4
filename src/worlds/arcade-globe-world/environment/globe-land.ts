import { Vector3 } from 'three';
import type { GridRange } from '../../../engine/contracts/flat-terrain';
import {
  GROUND_KINDS,
  GroundFaces,
  type GroundSampler,
  gridHeight,
  KIND_MASK,
  type MappedLand,
} from '../../../engine/library';
import { clamp } from '../../../math/scalars';
import type { GlobeSurface } from '../ground/globe-surface';
import { lavaShare, type TerrainEdit } from '../ground/terrain-edits';

const ROAD = GROUND_KINDS.indexOf('road');
const ROCK = GROUND_KINDS.indexOf('rock');
/** The seam is rocky where less of its normal than this points up. */
const BLUFF = 0.86;

const direction = new Vector3();
const place = { x: 0, z: 0 };

/** The globe's ground as a flat height grid again, seam included: the land's pictures, the sea's bed and the meadow are made from it. */
export class GlobeLand implements MappedLand {
  readonly half: number;
  readonly halfZ: number;
  readonly segments: number;
  readonly depthSegments: number;
  readonly cell: number;
  readonly heights: Float32Array;
  readonly baselineHeights: Float32Array;
  readonly sampler: GroundSampler;
  readonly faces: GroundFaces;

  constructor(private readonly surface: GlobeSurface) {
    const { chart, originalWorld } = surface;
    const { terrain } = originalWorld;
    const { cell } = terrain;
    const seam = Math.ceil(chart.buffer / cell);
    this.cell = cell;
    this.segments = terrain.segments + 2 * seam;
    this.depthSegments = terrain.depthSegments + 2 * seam;
    this.half = (this.segments * cell) / 2;
    this.halfZ = (this.depthSegments * cell) / 2;
    this.sampler = surface.sourceGroundMaterials;
    this.heights = new Float32Array((this.segments + 1) * (this.depthSegments + 1));
    this.takeHeights([0, this.segments, 0, this.depthSegments]);

    this.baselineHeights = this.heights.slice();
    const baseline = terrain.copyBaseline();
    const side = terrain.segments + 1;
    for (let row = 0; row <= terrain.depthSegments; row++) {
      this.baselineHeights.set(
        baseline.subarray(row * side, (row + 1) * side),
        (row + seam) * (this.segments + 1) + seam,
      );
    }

    this.faces = new GroundFaces(this, this.sampler);
    terrain.copyGroundKinds().forEach((kind, face) => {
      if ((kind & KIND_MASK) !== ROAD) return;
      const row = Math.floor(face / (2 * terrain.segments));
      this.faces.pave(2 * ((row + seam) * this.segments + seam) + (face % (2 * terrain.segments)));
    });
    this.roughenSeam();
  }

  terrainHeight(x: number, z: number): number {
    const { heights, segments, depthSegments, half, halfZ, cell } = this;
    return gridHeight(heights, segments, depthSegments, (x + half) / cell, (z + halfZ) / cell);
  }

  /** Follows an edit of the surface. Returns the grid points that it reached; nothing for one out at sea. */
  take(edit: TerrainEdit): GridRange | undefined {
    const range = this.rangeOf(edit);
    if (!range) return undefined;
    const isVolcano = edit.kind === 'volcano';
    this.takeHeights(range, isVolcano);
    if (isVolcano) this.faces.lavaMask = (x, z) => this.lavaAt(x, z);
    const [i0, i1, j0, j1] = range;
    this.faces.rewriteCells(i0, i1 - 1, j0, j1 - 1, true);
    return range;
  }

  /** The seam is the map's edge drawn out: without rock breaking through, its slopes would look poured. */
  private roughenSeam(): void {
    const { kinds, normals } = this.faces;
    for (let face = 0; face < kinds.length; face++) {
      if (normals[3 * face + 1]! > BLUFF) continue;
      const [x, , z] = this.faces.corner(face, 0);
      if (this.surface.chart.outside(x, z) > 0) kinds[face] = ROCK;
    }
  }

  private lavaAt(x: number, z: number): number {
    const { chart, volcanoPlans, radius } = this.surface;
    chart.direction(x, z, direction);
    return volcanoPlans.reduce((most, volcano) => Math.max(most, lavaShare(volcano, radius, direction)), 0);
  }

  /** A mountain that rises is new land, not torn soil: its baseline moves along. */
  private takeHeights([i0, i1, j0, j1]: GridRange, movesBaseline = false): void {
    const { heights, segments, cell, half, halfZ } = this;
    for (let row = j0; row <= j1; row++) {
      for (let column = i0; column <= i1; column++) {
        const node = row * (segments + 1) + column;
        const height = this.surface.heightAt(column * cell - half, row * cell - halfZ);
        if (movesBaseline) this.baselineHeights[node]! += height - heights[node]!;
        heights[node] = height;
      }
    }
  }

  private rangeOf({ normal, radius }: TerrainEdit): GridRange | undefined {
    const { chart } = this.surface;
    const { cell, half, halfZ, segments, depthSegments } = this;
    if (!chart.locate(normal, place)) return undefined;
    // Far from the map's middle a circle on the sphere is a wider oval on the map.
    const angle = Math.min(Math.hypot(place.x, place.z) + radius, chart.maxBufferedRho) / chart.radius;
    const reach = (radius * angle) / Math.sin(angle) + cell;
    const i0 = clamp(Math.floor((place.x - reach + half) / cell), 0, segments);
    const i1 = clamp(Math.ceil((place.x + reach + half) / cell), 0, segments);
    const j0 = clamp(Math.floor((place.z - reach + halfZ) / cell), 0, depthSegments);
    const j1 = clamp(Math.ceil((place.z + reach + halfZ) / cell), 0, depthSegments);
    return i0 < i1 && j0 < j1 ? [i0, i1, j0, j1] : undefined;
  }
}
