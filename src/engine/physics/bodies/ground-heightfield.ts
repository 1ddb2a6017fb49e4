import { type Body, Heightfield, type Material, Vec3 } from 'cannon-es';
import type { GroundGrid } from '../../contracts/flat-terrain';
import { MarkedBody } from './marked-body';

/** The ground of a flat map as one static body; cannon-es's heights run along z, so it lies on its back. */
export class GroundHeightfield {
  readonly body: Body;
  readonly shape: Heightfield;

  constructor(
    heights: ArrayLike<number>,
    private readonly grid: GroundGrid,
    material: Material,
  ) {
    const { segments, depthSegments, half, halfZ, cell } = grid;
    if (heights.length !== (segments + 1) * (depthSegments + 1)) throw new Error('Heightfield dimensions do not match');
    // Other rooms rely on a field at least as wide as it is deep; the extra columns repeat the east edge.
    const columns = Array.from({ length: Math.max(segments, depthSegments) + 1 }, (_, column) =>
      Array.from({ length: depthSegments + 1 }, (_, entry) => this.heightAt(heights, column, depthSegments - entry)),
    );
    this.shape = new Heightfield(columns, { elementSize: cell });
    this.body = new MarkedBody({ mass: 0, material, position: new Vec3(-half, 0, halfZ) });
    this.body.quaternion.setFromAxisAngle(new Vec3(1, 0, 0), -Math.PI / 2);
    this.body.addShape(this.shape);
  }

  /** Takes over the heights of grid columns x0–x1 and rows z0–z1, both ends included. */
  rewrite(heights: ArrayLike<number>, x0: number, x1: number, z0: number, z1: number): void {
    const { shape, grid } = this;
    const { data } = shape;
    const last = x1 === grid.segments ? data.length - 1 : x1;
    const { minValue, maxValue } = shape as { minValue: number; maxValue: number };
    let lowest = minValue;
    let highest = maxValue;
    let hasLostExtreme = false;
    for (let column = x0; column <= last; column++) {
      const entries = data[column]!;
      for (let row = z0; row <= z1; row++) {
        const entry = grid.depthSegments - row;
        const before = entries[entry]!;
        const height = this.heightAt(heights, column, row);
        entries[entry] = height;
        if (height > before ? before === minValue : height < before && before === maxValue) hasLostExtreme = true;
        if (height < lowest) lowest = height;
        if (height > highest) highest = height;
      }
    }
    // The whole map is searched only when its lowest point has risen or its highest has sunk.
    if (hasLostExtreme) {
      shape.updateMinValue();
      shape.updateMaxValue();
    } else {
      shape.minValue = lowest;
      shape.maxValue = highest;
    }
    shape.updateBoundingSphereRadius();
    this.body.updateBoundingRadius();
    this.body.aabbNeedsUpdate = true;
  }

  private heightAt(heights: ArrayLike<number>, column: number, row: number): number {
    const { segments } = this.grid;
    return heights[row * (segments + 1) + Math.min(column, segments)]!;
  }
}
