import { BufferAttribute, BufferGeometry, Sphere, type Vector3 } from 'three';
import { clamp } from '../../../../math/scalars';
import { packColour, packedColours, packedNormals, packNormal } from '../../../../models/kit/packed-vertices';
import type { GroundGrid } from '../../../contracts/flat-terrain';
import type { HeightAt } from '../../../contracts/ground-queries';

/** The grid that tiles are cut from. */
export interface TileGrid extends GroundGrid {
  height: HeightAt;
  source: FacePaint;
}

/** Two faces per cell, row by row. */
interface FacePaint {
  /** Linear red, green and blue of each face. */
  readonly colours: Float32Array;
  /** Only for tiles that are drawn with a grain. */
  readonly grains?: Float32Array;
}

/** The cells of one tile: first column and row, and one past the last. */
export interface TileCells {
  readonly i: number;
  readonly j: number;
  readonly i1: number;
  readonly j1: number;
  readonly centre: Vector3;
  /** Half sizes, m. */
  readonly extent: Vector3;
}

/**
 * Cuts the geometry of terrain tiles in blocks of cells. Blocks at a tile's border are fans whose outer edge is divided
 * at every cell, so that neighbours meet without cracks at any two levels.
 */
export class TileCutter {
  private readonly positions: Float32Array;
  private readonly normals: BufferAttribute;
  private readonly colours: BufferAttribute;
  private readonly grains: Float32Array;
  private triangles = 0;
  /** The heights of the tile at hand, row by row: each is used by up to six triangles. */
  private readonly heights: Float64Array;
  private tile: TileCells | undefined;

  constructor(
    private readonly grid: TileGrid,
    private readonly tileCells: number,
  ) {
    // The finest level has most triangles, but for tiles so small that a fan has more.
    const vertices = 3 * Math.max(2 * tileCells * tileCells, 4 * tileCells + 4);
    this.positions = new Float32Array(vertices * 3);
    this.normals = packedNormals(vertices);
    this.colours = packedColours(vertices);
    this.grains = new Float32Array(vertices);
    this.heights = new Float64Array((tileCells + 1) ** 2);
  }

  cut(tile: TileCells, level: number): BufferGeometry {
    this.divide(tile, level);
    const geometry = this.empty(this.triangles * 3);
    this.fill(geometry, tile);
    return geometry;
  }

  /** A geometry for so many corners. */
  empty(vertices: number): BufferGeometry {
    const geometry = new BufferGeometry();
    geometry.setAttribute('position', new BufferAttribute(new Float32Array(vertices * 3), 3));
    geometry.setAttribute('normal', packedNormals(vertices));
    geometry.setAttribute('color', packedColours(vertices));
    if ('grains' in this.grid.source)
      geometry.setAttribute('groundRoughness', new BufferAttribute(new Float32Array(vertices), 1));
    geometry.boundingSphere = new Sphere();
    return geometry;
  }

  /** Cuts again into a geometry of the same tile and level: it has the same number of triangles for ever. */
  recut(tile: TileCells, level: number, geometry: BufferGeometry): void {
    this.divide(tile, level);
    this.fill(geometry, tile);
  }

  private fill(geometry: BufferGeometry, tile: TileCells): void {
    this.overwrite(geometry, 'position', this.positions);
    this.overwrite(geometry, 'normal', this.normals.array);
    this.overwrite(geometry, 'color', this.colours.array);
    if (this.grid.source.grains) this.overwrite(geometry, 'groundRoughness', this.grains);
    geometry.boundingSphere?.set(tile.centre, tile.extent.length());
  }

  private overwrite(geometry: BufferGeometry, name: string, values: BufferAttribute['array']): void {
    const attribute = geometry.getAttribute(name) as BufferAttribute;
    attribute.array.set(values.subarray(0, attribute.array.length));
    attribute.needsUpdate = true;
  }

  private divide(tile: TileCells, level: number): void {
    const { i, j, i1, j1 } = tile;
    this.tile = tile;
    this.triangles = 0;
    this.readHeights(tile);
    for (let north = j; north < j1; north += level) {
      const south = Math.min(north + level, j1);
      for (let west = i; west < i1; west += level) {
        const east = Math.min(west + level, i1);
        const isInside = west > i && east < i1 && north > j && south < j1;
        if (level > 1 && !isInside) {
          this.fan(tile, west, east, north, south);
          continue;
        }
        this.triangle(west, north, west, south, east, south);
        this.triangle(west, north, east, south, east, north);
      }
    }
  }

  private readHeights({ i, j, i1, j1 }: TileCells): void {
    const { cell, half, halfZ, height } = this.grid;
    for (let row = j; row <= j1; row++) {
      for (let column = i; column <= i1; column++) {
        this.heights[(row - j) * (this.tileCells + 1) + column - i] = height(column * cell - half, row * cell - halfZ);
      }
    }
  }

  /** A block round its middle; the sides on the tile's border are divided at every cell. */
  private fan({ i, j, i1, j1 }: TileCells, west: number, east: number, north: number, south: number): void {
    const column = (west + east) / 2;
    const row = (north + south) / 2;
    const down = west === i ? 1 : south - north;
    for (let at = north; at < south; at += down) this.triangle(column, row, west, at, west, at + down);
    const right = south === j1 ? 1 : east - west;
    for (let at = west; at < east; at += right) this.triangle(column, row, at, south, at + right, south);
    const up = east === i1 ? 1 : south - north;
    for (let at = south; at > north; at -= up) this.triangle(column, row, east, at, east, at - up);
    const left = north === j ? 1 : east - west;
    for (let at = east; at > west; at -= left) this.triangle(column, row, at, north, at - left, north);
  }

  /** Corners in columns and rows of the grid, counter-clockwise from above. */
  private triangle(columnA: number, rowA: number, columnB: number, rowB: number, columnC: number, rowC: number): void {
    const { cell } = this.grid;
    const a = this.heightAt(columnA, rowA);
    const b = this.heightAt(columnB, rowB);
    const c = this.heightAt(columnC, rowC);
    const vertex = this.triangles++ * 3;
    this.point(vertex, columnA, a, rowA);
    this.point(vertex + 1, columnB, b, rowB);
    this.point(vertex + 2, columnC, c, rowC);

    const toBx = (columnB - columnA) * cell;
    const toBz = (rowB - rowA) * cell;
    const toCx = (columnC - columnA) * cell;
    const toCz = (rowC - rowA) * cell;
    const normalX = (b - a) * toCz - toBz * (c - a);
    const normalY = toBz * toCx - toBx * toCz;
    const normalZ = toBx * (c - a) - (b - a) * toCx;
    const length = Math.sqrt(normalX * normalX + normalY * normalY + normalZ * normalZ);

    const face = this.faceAt((columnA + columnB + columnC) / 3, (rowA + rowB + rowC) / 3);
    const { colours: paint, grains } = this.grid.source;
    const grain = grains?.[face] ?? 0;
    for (let at = vertex; at < vertex + 3; at++) {
      packNormal(this.normals, at, normalX / length, normalY / length, normalZ / length);
      packColour(this.colours, at, paint[face * 3]!, paint[face * 3 + 1]!, paint[face * 3 + 2]!);
      this.grains[at] = grain;
    }
  }

  private point(vertex: number, column: number, height: number, row: number): void {
    this.positions[vertex * 3] = column * this.grid.cell - this.grid.half;
    this.positions[vertex * 3 + 1] = height;
    this.positions[vertex * 3 + 2] = row * this.grid.cell - this.grid.halfZ;
  }

  private heightAt(column: number, row: number): number {
    const { cell, half, halfZ, height } = this.grid;
    const { i, j } = this.tile as TileCells;
    // The middle of an odd block lies between the grid's points.
    if (!Number.isInteger(column) || !Number.isInteger(row)) return height(column * cell - half, row * cell - halfZ);
    return this.heights[(row - j) * (this.tileCells + 1) + column - i]!;
  }

  /** The source's face under a place. */
  private faceAt(column: number, row: number): number {
    const west = clamp(Math.floor(column), 0, this.grid.segments - 1);
    const north = clamp(Math.floor(row), 0, this.grid.depthSegments - 1);
    return 2 * (north * this.grid.segments + west) + (column - west <= row - north ? 0 : 1);
  }
}
