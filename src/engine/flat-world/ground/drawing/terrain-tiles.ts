import { type BufferGeometry, Mesh, MeshLambertMaterial, type Object3D, Vector3 } from 'three';
import type { QualityLevel } from '../../../../catalogues/ids';
import { DRAW_ORDER } from '../../../../models/kit/draw-order';
import type { HeightAt } from '../../../contracts/ground-queries';
import { FarTiles } from './far-tiles';
import { applyGroundGrain, type GroundLook } from './ground-grain';
import { type TileCells, TileCutter, type TileGrid } from './tile-cutter';

interface TerrainTilesInput extends TileGrid {
  /** Cells along a tile's side. */
  tileCells?: number;
  /** Without it every face is drawn in its own plain colour. */
  grain?: GroundLook;
}

export interface TerrainTile extends TileCells {
  /** What has been cut so far, by cells per block. */
  readonly levels: Map<number, BufferGeometry>;
  /** Cells per block of what is shown. */
  level: number;
  readonly mesh: Mesh<BufferGeometry, MeshLambertMaterial>;
  /** The water's edge runs through it: coarse blocks would show. */
  shore: boolean;
  fogCovered: boolean;
  /** Its ground has moved since it was last among the far tiles. */
  stale: boolean;
}

/** Where the camera looks, and where the fog hides everything. */
interface FogView {
  readonly direction: Vector3;
  /** m */
  readonly far: number;
}

/** Up to here every cell is drawn, and up to here blocks of two: m, by quality level. */
const NEAR = [65, 115, 180] as const;
const MIDDLE = [230, 330, 480] as const;
const SHORE_FACTOR = 1.7;
const COARSE = 4;

const isFar = (level: number): boolean => level >= COARSE;

/** The drawn ground of a heightfield world: square tiles, each as fine as its distance asks for. */
export class TerrainTiles {
  readonly tiles: TerrainTile[] = [];
  readonly material = new MeshLambertMaterial({ vertexColors: true, flatShading: true });
  readonly half: number;
  readonly halfZ: number;
  readonly segments: number;
  readonly depthSegments: number;
  readonly cell: number;
  readonly tileCells: number;
  readonly height: HeightAt;
  /** Draws the tiles of the coarse levels in place of their own meshes, once they are cut. */
  private far?: FarTiles;
  private readonly cutter: TileCutter;
  private readonly uncut: BufferGeometry;
  private readonly hole = new Vector3();

  constructor(
    readonly scene: Object3D,
    input: TerrainTilesInput,
  ) {
    const { half, halfZ, segments, depthSegments, cell, height, tileCells = 20, grain } = input;
    this.half = half;
    this.halfZ = halfZ;
    this.segments = segments;
    this.depthSegments = depthSegments;
    this.cell = cell;
    this.height = height;
    this.tileCells = tileCells;
    this.cutter = new TileCutter(input, tileCells);
    this.uncut = this.cutter.empty(3);
    if (grain) applyGroundGrain(this.material, grain, this.hole);
    for (let j = 0; j < depthSegments; j += tileCells) {
      for (let i = 0; i < segments; i += tileCells) this.addTile(i, j);
    }
  }

  /** Before they are first drawn. Until then they only tell what shader the ground needs. */
  cut(): void {
    for (const tile of this.tiles) {
      this.bounds(tile);
      this.show(tile, COARSE);
    }
    this.far = new FarTiles(
      this.tiles.map(({ mesh }) => mesh.geometry),
      this.material,
    );
    this.scene.add(this.far.mesh);
  }

  /** Takes the tile's bounds from the ground again. */
  bounds(tile: TerrainTile): void {
    const { i, j, i1, j1, centre, extent } = tile;
    let lowest = Number.POSITIVE_INFINITY;
    let highest = Number.NEGATIVE_INFINITY;
    for (let row = j; row <= j1; row++) {
      for (let column = i; column <= i1; column++) {
        const height = this.height(column * this.cell - this.half, row * this.cell - this.halfZ);
        lowest = Math.min(lowest, height);
        highest = Math.max(highest, height);
      }
    }
    centre.set(((i + i1) / 2) * this.cell - this.half, (lowest + highest) / 2, ((j + j1) / 2) * this.cell - this.halfZ);
    extent.set(((i1 - i) / 2) * this.cell, (highest - lowest) / 2 + 1, ((j1 - j) / 2) * this.cell);
    tile.shore = lowest < 1.5 && highest > -0.2;
  }

  /** A new geometry of the tile with so many cells per block. */
  geometry(tile: TerrainTile, level: number): BufferGeometry {
    return this.cutter.cut(tile, level);
  }

  update(camera: Vector3, quality: QualityLevel, fog?: FogView | null): void {
    this.fitShader(quality);
    const { tiles, far } = this;
    if (!far) return;
    let isRegrouped = false;
    for (const tile of tiles) {
      tile.fogCovered = !!fog && liesBeyond(tile, camera, fog);
      const level = this.levelFor(tile, camera, quality);
      isRegrouped ||= isFar(level) !== isFar(tile.level);
      if (level !== tile.level) this.show(tile, level);
      if (!tile.stale || !isFar(level)) continue;
      far.replace(tiles.indexOf(tile), this.geometry(tile, COARSE));
      tile.stale = false;
    }
    if (isRegrouped) far.show((index) => isFar(tiles[index]!.level));
  }

  /** For a world that is left: keeps only the coarse cuts. The next `update` cuts what it needs. */
  coarsen(): void {
    for (const tile of this.tiles) {
      this.show(tile, COARSE);
      dropHiddenCuts(tile);
    }
    this.far?.show(() => true);
  }

  /** Draws no deep ground in this disc any more: whoever opens it shows what lies below. There is one such hole. */
  openHole(x: number, z: number, radius: number): void {
    this.hole.set(x, z, radius);
  }

  /** The grid points of this rectangle, both ends included, have moved. */
  changed(i0: number, i1: number, j0: number, j1: number): void {
    if (!this.far) return;
    for (const tile of this.tiles) {
      if (tile.i > i1 || tile.i1 < i0 || tile.j > j1 || tile.j1 < j0) continue;
      this.bounds(tile);
      tile.stale = true;
      dropHiddenCuts(tile);
      // A level always has the same triangles, so the shown one keeps its buffers.
      this.cutter.recut(tile, tile.level, tile.mesh.geometry);
    }
  }

  /** The ground as it is shown now, as meshes for another scene: they stay so when the levels change. */
  snapshot(): Mesh[] {
    return this.tiles.map(({ mesh }) => Object.assign(mesh.clone(), { visible: true }));
  }

  state(): { tiles: number; fogSimplified: number; triangles: number; levels: Record<number, number> } {
    const levels: Record<number, number> = {};
    let triangles = 0;
    for (const { level, mesh } of this.tiles) {
      levels[level] = (levels[level] ?? 0) + 1;
      triangles += (mesh.geometry.getAttribute('position')?.count ?? 0) / 3;
    }
    return {
      tiles: this.tiles.length,
      fogSimplified: this.tiles.filter((tile) => tile.fogCovered).length,
      triangles,
      levels,
    };
  }

  /** A shader that may leave pixels out keeps a phone from skipping hidden ground: the plain one waits for a hole. */
  fitShader(quality: QualityLevel): void {
    const { material } = this;
    const isFine = quality > 0;
    const hasHole = isFine || this.hole.z > 0;
    if (material.defines?.GROUND_FINE === isFine && material.defines.GROUND_HOLE === hasHole) return;
    material.defines = { GROUND_FINE: isFine, GROUND_HOLE: hasHole };
    material.needsUpdate = true;
  }

  private addTile(i: number, j: number): void {
    const mesh = new Mesh<BufferGeometry, MeshLambertMaterial>(this.uncut, this.material);
    mesh.receiveShadow = true;
    mesh.renderOrder = DRAW_ORDER.ground;
    const tile: TerrainTile = {
      i,
      j,
      i1: Math.min(i + this.tileCells, this.segments),
      j1: Math.min(j + this.tileCells, this.depthSegments),
      levels: new Map(),
      level: COARSE,
      mesh,
      centre: new Vector3(),
      extent: new Vector3(),
      shore: false,
      fogCovered: false,
      stale: false,
    };
    this.tiles.push(tile);
    this.scene.add(mesh);
  }

  private show(tile: TerrainTile, level: number): void {
    let geometry = tile.levels.get(level);
    if (!geometry) {
      geometry = this.geometry(tile, level);
      tile.levels.set(level, geometry);
    }
    tile.level = level;
    tile.mesh.geometry = geometry;
    tile.mesh.visible = !isFar(level);
    if (!isFar(level)) return;
    // The finest cut is most of a tile's memory, and a long drive would leave one behind in every tile.
    tile.levels.get(1)?.dispose();
    tile.levels.delete(1);
  }

  private levelFor(tile: TerrainTile, camera: Vector3, quality: QualityLevel): number {
    const { fogCovered, shore, centre, extent } = tile;
    if (fogCovered) return this.tileCells;
    const offX = Math.max(0, Math.abs(camera.x - centre.x) - extent.x);
    const offZ = Math.max(0, Math.abs(camera.z - centre.z) - extent.z);
    const distance = Math.hypot(offX, offZ);
    if (distance < NEAR[quality] * (shore ? SHORE_FACTOR : 1)) return 1;
    return distance < MIDDLE[quality] ? 2 : COARSE;
  }
}

function dropHiddenCuts(tile: TerrainTile): void {
  for (const [level, geometry] of tile.levels) {
    if (level === tile.level) continue;
    geometry.dispose();
    tile.levels.delete(level);
  }
}

/** True when the whole box of a tile lies beyond the fog's far distance along the view. */
function liesBeyond({ centre, extent }: TerrainTile, camera: Vector3, { direction, far }: FogView): boolean {
  const depth =
    (centre.x - camera.x) * direction.x + (centre.y - camera.y) * direction.y + (centre.z - camera.z) * direction.z;
  const reach = extent.x * Math.abs(direction.x) + extent.y * Math.abs(direction.y) + extent.z * Math.abs(direction.z);
  return depth - reach > far;
}
