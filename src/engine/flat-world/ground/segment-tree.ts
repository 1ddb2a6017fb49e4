/** One piece of a line on the ground, with its bounds. */
export interface GroundSegment {
  index: number;
  x: number;
  z: number;
  /** To the segment's end. */
  dx: number;
  dz: number;
  minX: number;
  maxX: number;
  minZ: number;
  maxZ: number;
}

interface Bounds {
  minX: number;
  maxX: number;
  minZ: number;
  maxZ: number;
}

interface Leaf extends Bounds {
  segments: GroundSegment[];
}

interface Branch extends Bounds {
  left: Node;
  right: Node;
}

type Node = Leaf | Branch;

const LEAF_SIZE = 8;

/** Finds the nearest of many ground segments. After a search the answer stands in the fields, so nothing is allocated. */
export class SegmentTree {
  /** −1 when the last search found nothing near enough. */
  nearestIndex = -1;
  /** Where on the nearest segment, 0 to 1. */
  nearestFraction = 0;
  nearestDistance = Number.POSITIVE_INFINITY;
  calls = 0;
  tested = 0;
  private readonly root: Node;
  private readonly stack: Node[] = [];

  constructor(readonly segments: readonly GroundSegment[]) {
    this.root = buildNode([...segments]);
  }

  /** True when a segment lies strictly within the limit. */
  search(x: number, z: number, limit = Number.POSITIVE_INFINITY): boolean {
    this.calls++;
    this.nearestIndex = -1;
    let best = limit * limit;
    const { stack } = this;
    stack.push(this.root);
    for (let node = stack.pop(); node; node = stack.pop()) {
      if (squareToBounds(node, x, z) > best) continue;
      if ('segments' in node) {
        best = this.searchLeaf(node.segments, x, z, best);
        continue;
      }
      // The nearer child is searched first: it narrows the search for the other.
      const leftFirst = squareToBounds(node.left, x, z) < squareToBounds(node.right, x, z);
      stack.push(leftFirst ? node.right : node.left, leftFirst ? node.left : node.right);
    }
    this.nearestDistance = Math.sqrt(best);
    return this.nearestIndex >= 0;
  }

  private searchLeaf(segments: readonly GroundSegment[], x: number, z: number, limit: number): number {
    let best = limit;
    for (const segment of segments) {
      this.tested++;
      const { dx, dz, index } = segment;
      const toX = x - segment.x;
      const toZ = z - segment.z;
      const fraction = Math.min(1, Math.max(0, (toX * dx + toZ * dz) / (dx * dx + dz * dz)));
      const offX = toX - dx * fraction;
      const offZ = toZ - dz * fraction;
      const square = offX * offX + offZ * offZ;
      // Where two segments meet both are equally near: the first one answers.
      if (square < best || (square === best && index < this.nearestIndex)) {
        best = square;
        this.nearestIndex = index;
        this.nearestFraction = fraction;
      }
    }
    return best;
  }
}

function buildNode(segments: GroundSegment[]): Node {
  const bounds = { minX: Infinity, maxX: -Infinity, minZ: Infinity, maxZ: -Infinity };
  for (const segment of segments) {
    bounds.minX = Math.min(bounds.minX, segment.minX);
    bounds.maxX = Math.max(bounds.maxX, segment.maxX);
    bounds.minZ = Math.min(bounds.minZ, segment.minZ);
    bounds.maxZ = Math.max(bounds.maxZ, segment.maxZ);
  }
  if (segments.length <= LEAF_SIZE) return { ...bounds, segments };
  const isWide = bounds.maxX - bounds.minX > bounds.maxZ - bounds.minZ;
  const place = (segment: GroundSegment): number =>
    isWide ? segment.minX + segment.maxX : segment.minZ + segment.maxZ;
  segments.sort((a, b) => place(a) - place(b));
  const middle = segments.length >> 1;
  return { ...bounds, left: buildNode(segments.slice(0, middle)), right: buildNode(segments.slice(middle)) };
}

function squareToBounds(bounds: Bounds, x: number, z: number): number {
  const offX = Math.max(bounds.minX - x, 0, x - bounds.maxX);
  const offZ = Math.max(bounds.minZ - z, 0, z - bounds.maxZ);
  return offX * offX + offZ * offZ;
}
