import { BufferAttribute, type BufferGeometry } from 'three';
import { sendFirst } from '../../../../models/kit/send-first';

/** Lets one draw call show any choice of the blocks that lie one after another in a geometry of unshared vertices. */
export class ShownBlocks {
  /** Where each block's vertices begin; the last one marks the end. */
  readonly starts = [0];
  private readonly index: BufferAttribute;
  private readonly shown: boolean[] = [];

  /** `sizes` are the blocks' counts of vertices. All are shown at first. */
  constructor(
    private readonly geometry: BufferGeometry,
    sizes: readonly number[],
  ) {
    for (const size of sizes) this.starts.push(this.starts.at(-1)! + size);
    this.index = new BufferAttribute(new Uint32Array(this.starts.at(-1)!), 1);
    geometry.setIndex(this.index);
    this.show(() => true);
  }

  /** Nothing is written while the choice stays the same. */
  show(isShown: (block: number) => boolean): void {
    const { starts, index, shown } = this;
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
      for (let vertex = starts[block]!; vertex < end; vertex++) index.array[count++] = vertex;
    }
    if (count > 0) sendFirst(index, count);
    this.geometry.setDrawRange(0, count);
  }
}
