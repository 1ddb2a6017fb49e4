import { type AABB, Body, Broadphase, type World } from 'cannon-es';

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
    const { ranked, wide } = this;
    for (let index = 0; index < ranked.length; index++) {
      const body = ranked[index] as Body;
      if (isStill(body)) continue;
      for (let other = 0; other < wide.length; other++) pair(body, wide[other] as Body, first, second);
      const { lowerBound, upperBound } = body.aabb;
      for (let other = index + 1; other < ranked.length; other++) {
        const partner = ranked[other] as Body;
        if (partner.aabb.lowerBound.x > upperBound.x) break;
        pair(body, partner, first, second);
      }
      // An awake body further back has found this one already.
      for (let other = index - 1; other >= 0; other--) {
        const partner = ranked[other] as Body;
        if (partner.aabb.lowerBound.x < lowerBound.x - this.widest) break;
        if (isStill(partner) && partner.aabb.upperBound.x >= lowerBound.x) pair(body, partner, first, second);
      }
    }
    for (let index = 0; index < wide.length; index++) {
      const body = wide[index] as Body;
      if (isStill(body)) continue;
      for (let other = 0; other < wide.length; other++) {
        const partner = wide[other] as Body;
        if (other > index || isStill(partner)) pair(body, partner, first, second);
      }
      for (const partner of ranked) if (isStill(partner)) pair(body, partner, first, second);
    }
  }

  override aabbQuery(_world: World, box: AABB, result: Body[] = []): Body[] {
    this.rank();
    const { ranked } = this;
    for (const body of this.wide) if (overlap(body.aabb, box)) result.push(body);
    for (let index = this.firstFrom(box.lowerBound.x - this.widest); index < ranked.length; index++) {
      const body = ranked[index] as Body;
      if (body.aabb.lowerBound.x > box.upperBound.x) break;
      if (overlap(body.aabb, box)) result.push(body);
    }
    return result;
  }

  private add(body: Body): void {
    // A static body still has the bounds of the place where it was constructed.
    body.aabbNeedsUpdate = true;
    this.ranked.push(body);
  }

  private drop(body: Body): void {
    for (const list of [this.ranked, this.wide]) {
      const index = list.indexOf(body);
      if (index >= 0) list.splice(index, 1);
    }
  }

  /** Refreshes stale bounds and sorts; the order hardly changes from step to step. */
  private rank(): void {
    const { ranked, wide } = this;
    for (let index = wide.length - 1; index >= 0; index--) {
      const body = wide[index] as Body;
      if (!body.aabbNeedsUpdate) continue;
      body.updateAABB();
      if (widthOf(body) <= WIDE) {
        wide.splice(index, 1);
        ranked.push(body);
      }
    }
    this.widest = 0;
    let kept = 0;
    for (let index = 0; index < ranked.length; index++) {
      const body = ranked[index] as Body;
      if (body.aabbNeedsUpdate) body.updateAABB();
      const width = widthOf(body);
      if (width > WIDE) {
        wide.push(body);
        continue;
      }
      if (width > this.widest) this.widest = width;
      const x = body.aabb.lowerBound.x;
      let slot = kept++;
      for (; slot > 0 && (ranked[slot - 1] as Body).aabb.lowerBound.x > x; slot--) {
        ranked[slot] = ranked[slot - 1] as Body;
      }
      ranked[slot] = body;
    }
    ranked.length = kept;
  }

  private firstFrom(x: number): number {
    let low = 0;
    let high = this.ranked.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((this.ranked[middle] as Body).aabb.lowerBound.x < x) low = middle + 1;
      else high = middle;
    }
    return low;
  }
}

function widthOf(body: Body): number {
  return body.aabb.upperBound.x - body.aabb.lowerBound.x;
}

function overlap(a: AABB, b: AABB): boolean {
  return (
    a.lowerBound.x <= b.upperBound.x &&
    b.lowerBound.x <= a.upperBound.x &&
    a.lowerBound.y <= b.upperBound.y &&
    b.lowerBound.y <= a.upperBound.y &&
    a.lowerBound.z <= b.upperBound.z &&
    b.lowerBound.z <= a.upperBound.z
  );
}

function pair(a: Body, b: Body, first: Body[], second: Body[]): void {
  // Only a dynamic body can be pushed.
  if (a.type !== Body.DYNAMIC && b.type !== Body.DYNAMIC) return;
  if ((a.collisionFilterGroup & b.collisionFilterMask) === 0) return;
  if ((b.collisionFilterGroup & a.collisionFilterMask) === 0) return;
  if (!overlap(a.aabb, b.aabb)) return;
  first.push(a);
  second.push(b);
}
