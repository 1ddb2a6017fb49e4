import { type AABB, Body, Broadphase, type World } from 'cannon-es';
import { grown } from './grown';
import { NEAR } from './manifold';

/** Bodies wider than this along x would make every search long; they are tested one by one instead. */
const WIDE = 60; // m

/** At rest in this step: such bodies never look for partners. */
function isStill(body: Body): boolean {
  return body.type === Body.STATIC || body.sleepState === Body.SLEEPING;
}

/**
 * Finds the pairs of bodies that may touch. All bodies are ranked along x, but only those that are awake look for
 * partners, so that thousands of standing bodies cost next to nothing.
 */
export class BodySweep extends Broadphase {
  /** By the lower end of their bounds along x. */
  private readonly ranked: Body[] = [];
  /** Their bounds in the same order, lower and upper corner. */
  private bounds = new Float64Array(6 * 256);
  /** Height fields, planes and very wide bodies. */
  private readonly wide: Body[] = [];
  /** Width of the widest ranked body: how far back a search must begin. */
  private widest = 0;

  override setWorld(world: World): void {
    this.world = world;
    this.ranked.length = 0;
    this.wide.length = 0;
    for (const body of world.bodies) this.add(body);
    world.addEventListener('addBody', ({ body }: { body: Body }) => this.add(body));
    world.addEventListener('removeBody', ({ body }: { body: Body }) => this.drop(body));
  }

  override collisionPairs(_world: World, first: Body[], second: Body[]): void {
    this.rank();
    const { ranked, bounds, wide, widest } = this;
    for (let index = 0; index < ranked.length; index++) {
      const body = ranked[index] as Body;
      if (isStill(body)) continue;
      for (let other = 0; other < wide.length; other++) {
        const partner = wide[other] as Body;
        if (overlap(bounds, 6 * index, partner.aabb, NEAR)) pair(body, partner, first, second);
      }
      const start = (bounds[6 * index] as number) - NEAR;
      const end = (bounds[6 * index + 3] as number) + NEAR;
      for (let other = index + 1; other < ranked.length && (bounds[6 * other] as number) <= end; other++) {
        if (areNear(bounds, 6 * index, 6 * other)) pair(body, ranked[other] as Body, first, second);
      }
      // An awake body further back has found this one already.
      for (let other = index - 1; other >= 0 && (bounds[6 * other] as number) >= start - widest; other--) {
        if (!areNear(bounds, 6 * index, 6 * other)) continue;
        const partner = ranked[other] as Body;
        if (isStill(partner)) pair(body, partner, first, second);
      }
    }
    this.pairWide(first, second);
  }

  override aabbQuery(_world: World, box: AABB, result: Body[] = []): Body[] {
    if (this.dirty || this.hasMoved()) this.rank();
    const { ranked, bounds } = this;
    for (const body of this.wide) if (!isApart(body.aabb, box)) result.push(body);
    for (let index = this.firstFrom(box.lowerBound.x - this.widest, ranked.length); index < ranked.length; index++) {
      if ((bounds[6 * index] as number) > box.upperBound.x) break;
      if (overlap(bounds, 6 * index, box, 0)) result.push(ranked[index] as Body);
    }
    return result;
  }

  /** Whoever moves a body between two steps flags its bounds. */
  private hasMoved(): boolean {
    const { ranked, wide } = this;
    for (let index = 0; index < ranked.length; index++) if (ranked[index]?.aabbNeedsUpdate) return true;
    for (let index = 0; index < wide.length; index++) if (wide[index]?.aabbNeedsUpdate) return true;
    return false;
  }

  private add(body: Body): void {
    // A static body still has the bounds of the place where it was constructed.
    body.aabbNeedsUpdate = true;
    this.dirty = true;
    this.ranked.push(body);
  }

  private drop(body: Body): void {
    this.dirty = true;
    for (const list of [this.ranked, this.wide]) {
      const index = list.indexOf(body);
      if (index >= 0) list.splice(index, 1);
    }
  }

  private pairWide(first: Body[], second: Body[]): void {
    const { ranked, bounds, wide } = this;
    for (let index = 0; index < wide.length; index++) {
      const body = wide[index] as Body;
      if (isStill(body)) continue;
      for (let other = 0; other < wide.length; other++) {
        const partner = wide[other] as Body;
        if (other !== index && (other > index || isStill(partner)) && !isApart(body.aabb, partner.aabb)) {
          pair(body, partner, first, second);
        }
      }
      for (let other = 0; other < ranked.length; other++) {
        const partner = ranked[other] as Body;
        if (isStill(partner) && overlap(bounds, 6 * other, body.aabb, NEAR)) pair(body, partner, first, second);
      }
    }
  }

  /** Refreshes the bounds and sorts; the order hardly changes from step to step. */
  private rank(): void {
    const { ranked, wide } = this;
    for (let index = wide.length - 1; index >= 0; index--) {
      const body = wide[index] as Body;
      if (!body.aabbNeedsUpdate) continue;
      body.updateAABB();
      if (widthOf(body) > WIDE) continue;
      wide.splice(index, 1);
      ranked.push(body);
    }
    while (6 * ranked.length > this.bounds.length) this.bounds = grown(this.bounds);
    const { bounds } = this;
    this.widest = 0;
    let kept = 0;
    for (let index = 0; index < ranked.length; index++) {
      const body = ranked[index] as Body;
      if (body.aabbNeedsUpdate) body.updateAABB();
      const { lowerBound, upperBound } = body.aabb;
      const { x } = lowerBound;
      const width = upperBound.x - x;
      if (width > WIDE) {
        wide.push(body);
        continue;
      }
      if (width > this.widest) this.widest = width;
      const isInOrder = kept === 0 || (bounds[6 * kept - 6] as number) <= x;
      const slot = isInOrder ? kept : this.firstFrom(x, kept);
      kept++;
      if (!isInOrder) {
        ranked.copyWithin(slot + 1, slot, kept - 1);
        bounds.copyWithin(6 * slot + 6, 6 * slot, 6 * kept - 6);
      }
      ranked[slot] = body;
      const at = 6 * slot;
      bounds[at] = x;
      bounds[at + 1] = lowerBound.y;
      bounds[at + 2] = lowerBound.z;
      bounds[at + 3] = upperBound.x;
      bounds[at + 4] = upperBound.y;
      bounds[at + 5] = upperBound.z;
    }
    ranked.length = kept;
    this.dirty = false;
  }

  /** The first of the `count` lowest that begins at x or beyond. */
  private firstFrom(x: number, count: number): number {
    let low = 0;
    let high = count;
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((this.bounds[6 * middle] as number) < x) low = middle + 1;
      else high = middle;
    }
    return low;
  }
}

function widthOf({ aabb }: Body): number {
  return aabb.upperBound.x - aabb.lowerBound.x;
}

function isApart(a: AABB, b: AABB): boolean {
  return !a.overlaps(b);
}

function areNear(bounds: Float64Array, a: number, b: number): boolean {
  return (
    (bounds[a + 2] as number) <= (bounds[b + 5] as number) + NEAR &&
    (bounds[b + 2] as number) <= (bounds[a + 5] as number) + NEAR &&
    (bounds[a + 1] as number) <= (bounds[b + 4] as number) + NEAR &&
    (bounds[b + 1] as number) <= (bounds[a + 4] as number) + NEAR &&
    (bounds[a] as number) <= (bounds[b + 3] as number) + NEAR
  );
}

function overlap(bounds: Float64Array, at: number, { lowerBound, upperBound }: AABB, margin: number): boolean {
  return (
    (bounds[at] as number) <= upperBound.x + margin &&
    lowerBound.x <= (bounds[at + 3] as number) + margin &&
    (bounds[at + 1] as number) <= upperBound.y + margin &&
    lowerBound.y <= (bounds[at + 4] as number) + margin &&
    (bounds[at + 2] as number) <= upperBound.z + margin &&
    lowerBound.z <= (bounds[at + 5] as number) + margin
  );
}

function pair(a: Body, b: Body, first: Body[], second: Body[]): void {
  // Only a dynamic body can be pushed.
  if (a.type !== Body.DYNAMIC && b.type !== Body.DYNAMIC) return;
  if ((a.collisionFilterGroup & b.collisionFilterMask) === 0) return;
  if ((b.collisionFilterGroup & a.collisionFilterMask) === 0) return;
  first.push(a);
  second.push(b);
}
