import { DataTexture, LinearFilter, RedFormat } from 'three';
import { flatLength } from '../../../math/scalars';
import { type CaveFloor, forEachNode, type NodeRange, nodesWithin } from './cave-floor';
import { isLava } from './ground-kinds';

/** How far lava lights the floor round it, in cells. */
const REACH = 5;
const SIDE = 2 * REACH + 1;

/** What one node of lava adds to each node round it; a whole lake adds up to a byte. */
const SPILL = (() => {
  const weights = Array.from({ length: SIDE * SIDE }, (_, index) => {
    const away = flatLength((index % SIDE) - REACH, Math.floor(index / SIDE) - REACH);
    return Math.max(0, 1 - away / (REACH + 0.5)) ** 2;
  });
  const sum = weights.reduce((total, weight) => total + weight);
  return weights.map((weight) => Math.round((255 * weight) / sum));
})();

/** The light that lava throws on the floor beside it, one texel a node: lamps could never follow a river's shape. */
export class HeatMap {
  readonly texture: DataTexture;
  private readonly heat: Uint8ClampedArray;

  constructor(private readonly floor: Pick<CaveFloor, 'grid' | 'heights'>) {
    const { segments, depthSegments } = floor.grid;
    this.heat = new Uint8ClampedArray(floor.heights.length);
    this.texture = new DataTexture(new Uint8Array(this.heat.buffer), segments + 1, depthSegments + 1, RedFormat);
    this.texture.magFilter = this.texture.minFilter = LinearFilter;
  }

  changed(range: NodeRange): void {
    const { heat } = this;
    const { grid, heights } = this.floor;
    const lit = this.grown(range);
    forEachNode(grid, lit, (node) => {
      heat[node] = 0;
    });
    forEachNode(grid, this.grown(lit), (node, x, z, i, j) => {
      if (!isLava(x, z, heights[node]!)) return;
      for (let row = Math.max(lit.j0, j - REACH); row <= Math.min(lit.j1, j + REACH); row++) {
        for (let column = Math.max(lit.i0, i - REACH); column <= Math.min(lit.i1, i + REACH); column++) {
          const texel = row * (grid.segments + 1) + column;
          heat[texel] = heat[texel]! + SPILL[(row - j + REACH) * SIDE + column - i + REACH]!;
        }
      }
    });
    this.texture.needsUpdate = true;
  }

  private grown({ i0, i1, j0, j1 }: NodeRange): NodeRange {
    const { grid } = this.floor;
    const x = (column: number) => column * grid.cell - grid.half;
    const z = (row: number) => row * grid.cell - grid.halfZ;
    return nodesWithin(grid, x(i0 - REACH), x(i1 + REACH), z(j0 - REACH), z(j1 + REACH));
  }
}
