import type { AABB, Body } from 'cannon-es';
import { grown } from '../grown';
import { NEAR } from './manifold';

/** Bodies wider than this along x would make every search long; they are tested one by one instead, m. */
export const WIDE = 40;

/**
 * The sorted axis of sweep and prune. Bodies in the order in which their bounds begin along x, with the bounds packed
 * beside them.
 */
export class RankedBodies {
  readonly bodies: Body[] = [];
  /** Lower and upper corner of each. */
  bounds = new Float64Array(6 * 64);
  /** Width of the widest: how far back a search must begin. */
  widest = 0;

  add(body: Body): void {
    body.aabbNeedsUpdate = true;
    this.bodies.push(body);
    if (6 * this.bodies.length > this.bounds.length) this.bounds = grown(this.bounds);
  }

  /**
   * Takes the bounds of what has moved anew and puts it in its place; hardly any body passes another within a step.
   * What is gone leaves the list; so do those that `belongs` refuses, which are added to `misfits`.
   */
  settle(belongs: (body: Body, isWide: boolean) => boolean, gone: ReadonlySet<Body>, misfits: Body[]): void {
    const { bodies, bounds } = this;
    let kept = 0;
    this.widest = 0;
    for (let index = 0; index < bodies.length; index++) {
      const body = bodies[index]!;
      if (gone.size > 0 && gone.has(body)) continue;
      if (body.aabbNeedsUpdate) {
        body.updateAABB();
        write(bounds, 6 * index, body.aabb);
      }
      const x = bounds[6 * index]!;
      const width = bounds[6 * index + 3]! - x;
      if (!belongs(body, width > WIDE)) {
        misfits.push(body);
        continue;
      }
      if (width > this.widest) this.widest = width;
      if (kept === index && (kept === 0 || bounds[6 * kept - 6]! <= x)) kept++;
      else this.file(body, index, this.firstFrom(x, kept), kept++);
    }
    bodies.length = kept;
  }

  /** The first that may reach the bounds at `at` of a list. */
  firstNear(bounds: Float64Array, at: number): number {
    return this.firstFrom(bounds[at]! - NEAR - this.widest, this.bodies.length);
  }

  /** The first that begins at x or beyond, of the `count` lowest. */
  private firstFrom(x: number, count: number): number {
    let low = 0;
    let high = count;
    while (low < high) {
      const middle = (low + high) >> 1;
      if (this.bounds[6 * middle]! < x) low = middle + 1;
      else high = middle;
    }
    return low;
  }

  /** Moves the body at `index` to `slot`, and what lies between there and `end` one further. */
  private file(body: Body, index: number, slot: number, end: number): void {
    const { bodies, bounds } = this;
    for (let side = 0; side < 6; side++) moved[side] = bounds[6 * index + side]!;
    for (let other = end; other > slot; other--) bodies[other] = bodies[other - 1]!;
    bounds.copyWithin(6 * slot + 6, 6 * slot, 6 * end);
    bodies[slot] = body;
    bounds.set(moved, 6 * slot);
  }
}

const moved = new Float64Array(6);

function write(bounds: Float64Array, at: number, { lowerBound, upperBound }: AABB): void {
  bounds[at] = lowerBound.x;
  bounds[at + 1] = lowerBound.y;
  bounds[at + 2] = lowerBound.z;
  bounds[at + 3] = upperBound.x;
  bounds[at + 4] = upperBound.y;
  bounds[at + 5] = upperBound.z;
}
