import { type BufferAttribute, type BufferGeometry, type Material, Mesh } from 'three';
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js';
import { DRAW_ORDER } from '../../../../models/kit/draw-order';
import { sendRange } from '../../../../models/kit/send-first';
import { ShownBlocks } from './shown-blocks';

/**
 * Draws any choice of tiles in one call, each by its coarse cut. They are most of a wide map's tiles and hardly any of
 * its triangles: one by one they would be half the calls of a frame.
 */
export class FarTiles {
  readonly mesh: Mesh;
  private readonly blocks: ShownBlocks;

  constructor(cuts: BufferGeometry[], material: Material) {
    this.mesh = new Mesh(mergeGeometries(cuts), material);
    this.blocks = new ShownBlocks(
      this.mesh.geometry,
      cuts.map((cut) => cut.getAttribute('position').count),
    );
    this.mesh.name = 'far-tiles';
    this.mesh.receiveShadow = true;
    this.mesh.frustumCulled = false;
    // After the near tiles, which cover much of it.
    this.mesh.renderOrder = DRAW_ORDER.farGround;
  }

  /** Tiles go by their place in the list of cuts. */
  show(isShown: (tile: number) => boolean): void {
    this.blocks.show(isShown);
  }

  /** A new cut of a tile has as many corners as the old one. */
  replace(tile: number, cut: BufferGeometry): void {
    for (const [name, { array, itemSize }] of Object.entries(cut.attributes)) {
      const all = this.mesh.geometry.getAttribute(name) as BufferAttribute;
      const first = this.blocks.starts[tile]!;
      all.array.set(array, first * itemSize);
      sendRange(all, first, array.length / itemSize);
    }
  }
}
