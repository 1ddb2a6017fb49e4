import { Color, DataTexture, LinearFilter, type Vector3, type Vector4 } from 'three';
import { clamp, lerp } from '../../../../math/scalars';
import type { HeightGrid } from '../../../contracts/flat-terrain';
import { type GroundFaces, KIND_MASK } from '../ground-faces';
import { GROUND_KINDS } from '../ground-materials';
import type { GroundSampler } from '../ground-sampler';
import { gridFrame } from '../height-grid';
import { paintAsLand } from './land-paint';

/** A height grid with its faces: the flat map's own, or a copy that lies on a globe. */
export interface MappedLand extends HeightGrid {
  readonly faces: GroundFaces;
  readonly sampler: GroundSampler;
  terrainHeight(x: number, z: number): number;
}

const SAND = GROUND_KINDS.indexOf('sand');
const ROCK = GROUND_KINDS.indexOf('rock');
const ROAD = GROUND_KINDS.indexOf('road');
/** The six faces round a grid point: their cell from there, and the triangle in it. */
const ROUND_POINT = [
  { right: 0, down: 0, triangle: 0 },
  { right: 0, down: 0, triangle: 1 },
  { right: -1, down: -1, triangle: 0 },
  { right: -1, down: -1, triangle: 1 },
  { right: 0, down: -1, triangle: 0 },
  { right: -1, down: 0, triangle: 1 },
] as const;
/** A hollow is measured against the land this many cells away, and is as deep as can be told at so many metres. */
const HOLLOW = { cells: 3, depth: 3 };
/** Ground that has moved this far is all torn up, m. */
const CHURNED = 0.7;
/** From the edge of a hill's shadow down to its full darkness, m. */
const PENUMBRA = 4;

const colour = new Color();

/**
 * The land as three images with a texel for each grid point. The ground is drawn from them and not from its
 * triangles, so that colours run into each other, and roads and folds stay when a far tile is cut coarsely.
 */
export class LandMap {
  /** Roots of the colour in which the open ground is drawn, and the share of road. */
  readonly paint: DataTexture;
  /** Shares of snow, sand, rock and torn-up soil. */
  readonly cover: DataTexture;
  /** The normal's x and z, how much sun the hills let through, and hollow (0) to ridge (1). */
  readonly form: DataTexture;
  /** Turns a place (x, z) into texture coordinates: factors, then offsets. */
  readonly frame: Vector4;
  /** The texels of the first, in the colours in which the ground is stored, and those of the other two. */
  readonly paints: Uint8ClampedArray;
  readonly covers: Uint8ClampedArray;
  readonly forms: Uint8ClampedArray;
  private readonly drawnPaints: Uint8ClampedArray;
  /** Up to which height each grid point lies in the shadow of the land towards the sun, or its own height. */
  private readonly shadowTops: Float32Array;

  /** The sun stands in the east, and a little to the south; where it has no fixed place, hills throw no shadow. */
  constructor(
    private readonly ground: MappedLand,
    private readonly toSun?: Readonly<Vector3>,
  ) {
    const [columns, rows] = [ground.segments + 1, ground.depthSegments + 1];
    const layer = (): [Uint8ClampedArray, DataTexture] => {
      const bytes = new Uint8ClampedArray(columns * rows * 4);
      const texture = new DataTexture(new Uint8Array(bytes.buffer), columns, rows);
      texture.magFilter = texture.minFilter = LinearFilter;
      return [bytes, texture];
    };
    [this.drawnPaints, this.paint] = layer();
    this.paints = new Uint8ClampedArray(this.drawnPaints.length);
    [this.covers, this.cover] = layer();
    [this.forms, this.form] = layer();
    this.frame = gridFrame(ground);
    this.shadowTops = new Float32Array(columns * rows);
  }

  /** Before it is first drawn or read. */
  takeAll(): void {
    this.changed(0, this.ground.segments, 0, this.ground.depthSegments);
  }

  /** The grid points of this rectangle, both ends included, have moved. */
  changed(i0: number, i1: number, j0: number, j1: number): void {
    const { segments, depthSegments } = this.ground;
    const { cells } = HOLLOW;
    // Away from the sun: each point's shadow follows from those before it.
    for (let column = Math.min(segments, i1 + cells); column >= Math.max(0, i0 - cells); column--) {
      for (let row = Math.max(0, j0 - cells); row <= Math.min(depthSegments, j1 + cells); row++) {
        this.takeFaces(column, row);
        this.takeHeights(column, row);
      }
    }
    this.paint.needsUpdate = this.cover.needsUpdate = this.form.needsUpdate = true;
  }

  private takeFaces(column: number, row: number): void {
    const { segments, depthSegments, faces } = this.ground;
    const { colours } = faces;
    let red = 0;
    let green = 0;
    let blue = 0;
    let weights = 0;
    let sand = 0;
    let rock = 0;
    let road = 0;
    for (const { right, down, triangle } of ROUND_POINT) {
      const cell = clamp(row + down, 0, depthSegments - 1) * segments + clamp(column + right, 0, segments - 1);
      const face = 2 * cell + triangle;
      const kind = faces.kinds[face]! & KIND_MASK;
      if (kind === SAND) sand++;
      else if (kind === ROCK) rock++;
      else if (kind === ROAD) road++;
      // A road has an edge of its own: its colour counts only where there is no other.
      const weight = kind === ROAD ? 0.001 : 1;
      red += weight * colours[face * 3]!;
      green += weight * colours[face * 3 + 1]!;
      blue += weight * colours[face * 3 + 2]!;
      weights += weight;
    }
    const { paints, drawnPaints, covers } = this;
    const texel = 4 * (row * (segments + 1) + column);
    colour.r = red / weights;
    colour.g = green / weights;
    colour.b = blue / weights;
    writePaint(paints, texel, colour, road / 6);
    writePaint(drawnPaints, texel, paintAsLand(colour), road / 6);
    covers[texel + 1] = (255 * sand) / 6;
    covers[texel + 2] = (255 * rock) / 6;
  }

  private takeHeights(column: number, row: number): void {
    const { segments, cell, half, halfZ, baselineHeights, sampler, faces } = this.ground;
    const { covers, forms } = this;
    const node = row * (segments + 1) + column;
    const height = this.heightAt(column, row);
    const x = column * cell - half;
    const z = row * cell - halfZ;
    covers[4 * node] = 255 * sampler.snowAt(x, z, height) * (1 - (faces.lavaMask?.(x, z) ?? 0));
    covers[4 * node + 3] = (255 * Math.abs(height - baselineHeights[node]!)) / CHURNED;

    const fallX = this.heightAt(column - 1, row) - this.heightAt(column + 1, row);
    const fallZ = this.heightAt(column, row - 1) - this.heightAt(column, row + 1);
    const length = Math.sqrt(fallX * fallX + 4 * cell * cell + fallZ * fallZ);
    forms[4 * node] = 127.5 * (1 + fallX / length);
    forms[4 * node + 1] = 127.5 * (1 + fallZ / length);
    forms[4 * node + 2] = 255 * (1 - this.depthInShadow(column, row, height) / PENUMBRA);
    const { cells, depth } = HOLLOW;
    const around =
      this.heightAt(column - cells, row) +
      this.heightAt(column + cells, row) +
      this.heightAt(column, row - cells) +
      this.heightAt(column, row + cells);
    forms[4 * node + 3] = 127.5 * (1 + (height - around / 4) / depth);
  }

  /** m */
  private depthInShadow(column: number, row: number, height: number): number {
    const { segments, depthSegments, cell } = this.ground;
    const { shadowTops, toSun } = this;
    const node = row * (segments + 1) + column;
    let top = height;
    if (toSun && column < segments && row < depthSegments) {
      const before = lerp(shadowTops[node + 1]!, shadowTops[node + segments + 2]!, toSun.z / toSun.x);
      top = Math.max(height, before - (cell * toSun.y) / toSun.x);
    }
    shadowTops[node] = top;
    return top - height;
  }

  private heightAt(column: number, row: number): number {
    const { heights, segments, depthSegments } = this.ground;
    return heights[clamp(row, 0, depthSegments) * (segments + 1) + clamp(column, 0, segments)]!;
  }
}

/** Roots keep dark colours apart. */
function writePaint(texels: Uint8ClampedArray, texel: number, { r, g, b }: Color, road: number): void {
  texels[texel] = 255 * Math.sqrt(r);
  texels[texel + 1] = 255 * Math.sqrt(g);
  texels[texel + 2] = 255 * Math.sqrt(b);
  texels[texel + 3] = 255 * road;
}
