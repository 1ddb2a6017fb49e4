import type { BufferAttribute } from 'three';

/** A buffer has room for far more than is shown: only so many items go to the graphics card with the next picture. */
export function sendFirst(buffer: BufferAttribute, count: number): void {
  buffer.clearUpdateRanges();
  buffer.addUpdateRange(0, count * buffer.itemSize);
  buffer.needsUpdate = true;
}
