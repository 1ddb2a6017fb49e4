import { DataTexture, DataUtils, HalfFloatType, LinearFilter, RedFormat, type Vector4 } from 'three';
import type { HeightGrid } from '../../../contracts/flat-terrain';
import { gridFrame } from '../height-grid';

/** Land this high never shapes the water, and a crater in it never shows in its mirror image; m. */
const HIGHEST = 6;

/** The ground under the water as a texture: shallows, foam and calm bays follow it. */
export class WaterBed {
  readonly texture: DataTexture;
  /** Turns a place (x, z) into texture coordinates: factors, then offsets. */
  readonly frame: Vector4;
  private readonly values: Uint16Array;

  constructor(private readonly grid: HeightGrid) {
    const columns = grid.segments + 1;
    const rows = grid.depthSegments + 1;
    this.values = new Uint16Array(columns * rows);
    this.texture = new DataTexture(this.values, columns, rows, RedFormat, HalfFloatType);
    this.texture.magFilter = this.texture.minFilter = LinearFilter;
    this.frame = gridFrame(grid);
    this.changed(0, grid.segments, 0, grid.depthSegments);
  }

  /** Takes the grid points of this rectangle, both ends included, from the ground again. */
  changed(i0: number, i1: number, j0: number, j1: number): void {
    const { heights, segments } = this.grid;
    let isWet = false;
    for (let row = j0; row <= j1; row++) {
      for (let node = row * (segments + 1) + i0; node <= row * (segments + 1) + i1; node++) {
        const height = heights[node]!;
        if (height < HIGHEST) isWet = true;
        this.values[node] = DataUtils.toHalfFloat(height);
      }
    }
    // Most craters lie on high ground: nothing to send to the graphics card.
    if (isWet) this.texture.needsUpdate = true;
  }
}
