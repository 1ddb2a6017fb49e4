import { BufferAttribute, type BufferGeometry, Sphere, Vector3 } from 'three';
import { sendFirst } from '../../../../models/kit/send-first';

/** Lets one draw call show any choice of the blocks whose triangles lie one after another in a geometry. */
export class ShownBlocks {
  /** Where the corners of each block's triangles begin; the last one marks the end. */
  readonly starts = [0];
  /** The vertex of each corner, in a geometry whose triangles share some. */
  private readonly corners: ArrayLike<number> | undefined;
  private readonly index: BufferAttribute;
  private readonly shown: boolean[] = [];

  /** `sizes` are the blocks' counts of corners. All are shown at first. */
  constructor(
    private readonly geometry: BufferGeometry,
    sizes: readonly number[],
  ) {
    for (const size of sizes) this.starts.push(this.starts.at(-1)! + size);
    this.corners = geometry.index?.array;
    this.index = new BufferAttribute(new Uint32Array(this.starts.at(-1)!), 1);
    geometry.setIndex(this.index);
    this.show(() => true);
  }

  /** A ball round each block, in the geometry's own axes. */
  balls(): Sphere[] {
    const { starts, corners } = this;
    const places = this.geometry.getAttribute('position');
    return starts.slice(1).map((end, block) => {
      const points: Vector3[] = [];
      for (let corner = starts[block]!; corner < end; corner++) {
        points.push(new Vector3().fromBufferAttribute(places, corners?.[corner] ?? corner));
      }
      return new Sphere().setFromPoints(points);
    });
  }

  /** Nothing is written while the choice stays the same. */
  show(isShown: (block: number) => boolean): void {
    const { starts, corners, index, shown } = this;
    let hasChanged = false;
    for (let block = 0; block < starts.length - 1; block++) {
      const shows = isShown(block);
      hasChanged ||= shows !== shown[block];
      shown[block] = shows;
    }
    if (!hasChanged) return;
    let count = 0;
    for (let block = 0; block < shown.length; block++) {
      if (!shown[block]) continue;
      const end = starts[block + 1]!;
      for (let corner = starts[block]!; corner < end; corner++) index.array[count++] = corners?.[corner] ?? corner;
    }
    if (count > 0) sendFirst(index, count);
    this.geometry.setDrawRange(0, count);
  }
}
