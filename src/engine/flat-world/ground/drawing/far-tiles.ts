import { BufferAttribute, type BufferGeometry, type Material, Mesh } from 'three';
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js';

/**
 * Draws any choice of tiles in one call, each by its coarse cut. They are most of a wide map's tiles and hardly any of
 * its triangles: one by one they would be half the calls of a picture.
 */
export class FarTiles {
  readonly mesh: Mesh;
  /** Where each tile's corners begin; the last one marks the end. */
  private readonly starts = [0];
  private readonly corners: BufferAttribute;

  constructor(cuts: BufferGeometry[], material: Material) {
    let end = 0;
    for (const cut of cuts) {
      end += cut.getAttribute('position').count;
      this.starts.push(end);
    }
    this.corners = new BufferAttribute(new Uint32Array(end), 1);
    this.mesh = new Mesh(mergeGeometries(cuts).setIndex(this.corners), material);
    this.mesh.name = 'far-tiles';
    this.mesh.receiveShadow = true;
    this.mesh.frustumCulled = false;
    // After the near tiles, which cover much of it.
    this.mesh.renderOrder = 0.5;
    this.show(() => true);
  }

  /** Tiles go by their place in the list of cuts. */
  show(isShown: (tile: number) => boolean): void {
    const { starts, corners } = this;
    let count = 0;
    for (let tile = 0; tile < starts.length - 1; tile++) {
      if (!isShown(tile)) continue;
      const end = starts[tile + 1]!;
      for (let corner = starts[tile]!; corner < end; corner++) corners.array[count++] = corner;
    }
    corners.needsUpdate = true;
    this.mesh.geometry.setDrawRange(0, count);
  }

  /** A new cut of a tile has as many corners as the old one. */
  replace(tile: number, cut: BufferGeometry): void {
    for (const [name, { array, itemSize }] of Object.entries(cut.attributes)) {
      const all = this.mesh.geometry.getAttribute(name) as BufferAttribute;
      const at = itemSize * this.starts[tile]!;
      all.array.set(array, at);
      all.addUpdateRange(at, array.length);
      all.needsUpdate = true;
    }
  }
}
