import type { BufferAttribute, InterleavedBuffer } from 'three';

/** A buffer has room for far more than is shown: only so many items go to the graphics card with the next frame. */
export function sendFirst(buffer: BufferAttribute | InterleavedBuffer, count: number): void {
  buffer.clearUpdateRanges();
  buffer.addUpdateRange(0, count * ('stride' in buffer ? buffer.stride : buffer.itemSize));
  buffer.needsUpdate = true;
}

/** These items go with the next frame, besides the ranges that wait already. */
export function sendRange(buffer: BufferAttribute, first: number, count: number, mostRanges = 128): void {
  // While nothing is drawn, nobody fetches the ranges: one for everything then takes their place.
  if (buffer.updateRanges.length > mostRanges) sendFirst(buffer, buffer.count);
  buffer.addUpdateRange(first * buffer.itemSize, count * buffer.itemSize);
  buffer.needsUpdate = true;
}
