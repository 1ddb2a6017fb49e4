import type { PointXZ } from '../../../../math/vectors';

/** Segments that a box of the tree may hold before it is divided. */
const LEAF_SIZE = 8;
/** Floats of one box: least x, greatest x, least z, greatest z. */
const BOX = 4;

/**
 * Finds the nearest segment of a closed line on the ground. Everything lies in flat arrays and the answer of the last
 * search stands in the fields: rounds and debris ask many times in every step.
 */
export class SegmentTree {
  /** The segment from this point of the line to the next one; −1 when nothing was near enough. */
  nearestIndex = -1;
  /** Where on that segment, 0 to 1. */
  nearestFraction = 0;
  nearestDistance = Number.POSITIVE_INFINITY;
  calls = 0;
  tested = 0;
  /** Segments in the order of the boxes that hold them. */
  private readonly order: Uint16Array;
  /** x, z, and the way to the segment's end. */
  private readonly lines: Float64Array;
  private readonly boxes: number[] = [];
  /** For each box its first segment in `order` and the one past its last; a divided box is halved in the middle. */
  private readonly spans: number[] = [];
  /** For each box its two halves, or 0 when it isn't divided. */
  private readonly halves: number[] = [];
  private readonly open = new Uint16Array(64);

  constructor(private readonly line: readonly PointXZ[]) {
    this.order = Uint16Array.from(line.keys());
    this.lines = new Float64Array(line.length * 4);
    for (let index = 0; index < line.length; index++) {
      const from = line[index]!;
      const to = this.end(index);
      this.lines.set([from.x, from.z, to.x - from.x, to.z - from.z], index * 4);
    }
    this.build(0, line.length);
  }

  /** True when a segment lies within the limit. */
  search(x: number, z: number, limit = Number.POSITIVE_INFINITY): boolean {
    const { open, halves, spans } = this;
    this.calls++;
    this.nearestIndex = -1;
    this.nearestDistance = limit * limit;
    let count = 1;
    open[0] = 0;
    while (count > 0) {
      const box = open[--count]!;
      if (this.squareToBox(box, x, z) > this.nearestDistance) continue;
      const left = halves[box * 2]!;
      if (left === 0) {
        this.searchLeaf(spans[box * 2]!, spans[box * 2 + 1]!, x, z);
        continue;
      }
      const right = halves[box * 2 + 1]!;
      // The nearer half is searched first: it narrows the search of the other.
      const leftFirst = this.squareToBox(left, x, z) < this.squareToBox(right, x, z);
      open[count++] = leftFirst ? right : left;
      open[count++] = leftFirst ? left : right;
    }
    this.nearestDistance = Math.sqrt(this.nearestDistance);
    return this.nearestIndex >= 0;
  }

  private searchLeaf(from: number, to: number, x: number, z: number): void {
    const { lines, order } = this;
    this.tested += to - from;
    for (let place = from; place < to; place++) {
      const index = order[place]!;
      const dx = lines[index * 4 + 2]!;
      const dz = lines[index * 4 + 3]!;
      const toX = x - lines[index * 4]!;
      const toZ = z - lines[index * 4 + 1]!;
      const fraction = Math.min(1, Math.max(0, (toX * dx + toZ * dz) / (dx * dx + dz * dz)));
      const offX = toX - dx * fraction;
      const offZ = toZ - dz * fraction;
      const square = offX * offX + offZ * offZ;
      // Where two segments meet both are equally near: the first one answers.
      if (square < this.nearestDistance || (square === this.nearestDistance && index < this.nearestIndex)) {
        this.nearestDistance = square;
        this.nearestIndex = index;
        this.nearestFraction = fraction;
      }
    }
  }

  private squareToBox(box: number, x: number, z: number): number {
    const { boxes } = this;
    const offX = Math.max(boxes[box * BOX]! - x, 0, x - boxes[box * BOX + 1]!);
    const offZ = Math.max(boxes[box * BOX + 2]! - z, 0, z - boxes[box * BOX + 3]!);
    return offX * offX + offZ * offZ;
  }

  /** Boxes the segments of a span and divides them along the box's longer side; answers the box's number. */
  private build(from: number, to: number): number {
    const box = this.spans.length / 2;
    const members = Array.from(this.order.subarray(from, to));
    const ends = members.flatMap((index) => [this.line[index]!, this.end(index)]);
    const xs = ends.map((point) => point.x);
    const zs = ends.map((point) => point.z);
    const bounds = [Math.min(...xs), Math.max(...xs), Math.min(...zs), Math.max(...zs)] as const;
    this.boxes.push(...bounds);
    this.spans.push(from, to);
    this.halves.push(0, 0);
    if (to - from <= LEAF_SIZE) return box;
    const axis = bounds[1] - bounds[0] > bounds[3] - bounds[2] ? 'x' : 'z';
    const place = (index: number): number => this.line[index]![axis] + this.end(index)[axis];
    this.order.set(
      members.sort((a, b) => place(a) - place(b)),
      from,
    );
    const middle = from + ((to - from) >> 1);
    this.halves[box * 2] = this.build(from, middle);
    this.halves[box * 2 + 1] = this.build(middle, to);
    return box;
  }

  private end(index: number): PointXZ {
    return this.line[(index + 1) % this.line.length]!;
  }
}
