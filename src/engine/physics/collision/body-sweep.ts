import { type AABB, Body, Broadphase, type World } from 'cannon-es';
import { NEAR } from './manifold';
import { RankedBodies, WIDE } from './ranked-bodies';

const isMover = ({ type }: Body, isWide: boolean): boolean => type !== Body.STATIC && !isWide;
const isStanding = ({ type }: Body, isWide: boolean): boolean => type === Body.STATIC && !isWide;
const isWide = (_body: Body, isWide: boolean): boolean => isWide;

const asked = new Float64Array(6);

/**
 * Broad phase: sweep and prune. Finds the pairs of bodies that may touch. All bodies are ranked along x, but only those
 * that are awake look for partners, and standing ones are measured only when somebody moved them: thousands of them
 * cost next to nothing.
 */
export class BodySweep extends Broadphase {
  private readonly movers = new RankedBodies();
  private readonly standing = new RankedBodies();
  /** Height fields, planes and very wide bodies. */
  private readonly wide = new RankedBodies();
  /** Taken out of the world since the lists were sorted: region streaming takes hundreds at once. */
  private readonly gone = new Set<Body>();
  /** No longer of the kind of their list. */
  private readonly misfits: Body[] = [];

  override setWorld(world: World): void {
    this.world = world;
    for (const body of world.bodies) this.file(body);
    world.addEventListener('addBody', ({ body }: { body: Body }) => {
      this.dirty = true;
      body.aabbNeedsUpdate = true;
      if (!this.gone.delete(body)) this.file(body);
    });
    world.addEventListener('removeBody', ({ body }: { body: Body }) => {
      this.dirty = true;
      this.gone.add(body);
    });
  }

  override collisionPairs(_world: World, first: Body[], second: Body[]): void {
    this.rank();
    this.dirty = false;
    const { movers, standing, wide } = this;
    const { bodies, bounds } = movers;
    for (let index = 0; index < bodies.length; index++) {
      const body = bodies[index]!;
      if (body.sleepState === Body.SLEEPING) continue;
      const at = 6 * index;
      const start = bounds[at]! - NEAR;
      const end = bounds[at + 3]! + NEAR;
      for (let other = index + 1; other < bodies.length && bounds[6 * other]! <= end; other++) {
        if (areNear(bounds, at, bounds, 6 * other)) this.pair(body, bodies[other]!, first, second);
      }
      // An awake body further back has found this one already.
      for (let other = index - 1; other >= 0 && bounds[6 * other]! >= start - movers.widest; other--) {
        const partner = bodies[other]!;
        if (partner.sleepState === Body.SLEEPING && areNear(bounds, at, bounds, 6 * other)) {
          this.pair(body, partner, first, second);
        }
      }
      for (let other = standing.firstNear(bounds, at); other < standing.bodies.length; other++) {
        if (standing.bounds[6 * other]! > end) break;
        if (areNear(bounds, at, standing.bounds, 6 * other)) this.pair(body, standing.bodies[other]!, first, second);
      }
      for (let other = 0; other < wide.bodies.length; other++) {
        if (areNear(bounds, at, wide.bounds, 6 * other)) this.pair(body, wide.bodies[other]!, first, second);
      }
    }
    this.pairWide(first, second);
  }

  override aabbQuery(_world: World, box: AABB, result: Body[] = []): Body[] {
    // In the middle of a step nothing has moved since the pairs were found.
    if (this.dirty) this.rank();
    asked[0] = box.lowerBound.x;
    collect(this.wide, box, result);
    collect(this.standing, box, result);
    collect(this.movers, box, result);
    return result;
  }

  /** Asked for each pair whose bounds meet and of which one moves. */
  override needBroadphaseCollision(a: Body, b: Body): boolean {
    // Only a dynamic body can be pushed.
    if (a.type !== Body.DYNAMIC && b.type !== Body.DYNAMIC) return false;
    return (
      (a.collisionFilterGroup & b.collisionFilterMask) !== 0 && (b.collisionFilterGroup & a.collisionFilterMask) !== 0
    );
  }

  private pair(a: Body, b: Body, first: Body[], second: Body[]): void {
    if (!this.needBroadphaseCollision(a, b)) return;
    first.push(a);
    second.push(b);
  }

  private file(body: Body): void {
    // A static body still has the bounds of the place where it was constructed.
    body.updateAABB();
    if (body.aabb.upperBound.x - body.aabb.lowerBound.x > WIDE) this.wide.add(body);
    else if (body.type === Body.STATIC) this.standing.add(body);
    else this.movers.add(body);
  }

  /** Wide bodies that move: a long train car, a beam. They meet everything that rests, and each other. */
  private pairWide(first: Body[], second: Body[]): void {
    const { movers, standing, wide } = this;
    for (let index = 0; index < wide.bodies.length; index++) {
      const body = wide.bodies[index]!;
      if (body.type === Body.STATIC || body.sleepState === Body.SLEEPING) continue;
      for (const { bodies, bounds } of [movers, standing, wide]) {
        for (let other = 0; other < bodies.length; other++) {
          const partner = bodies[other]!;
          const isStill = partner.type === Body.STATIC || partner.sleepState === Body.SLEEPING;
          if (!isStill && (bodies !== wide.bodies || other <= index)) continue;
          if (areNear(wide.bounds, 6 * index, bounds, 6 * other)) this.pair(body, partner, first, second);
        }
      }
    }
  }

  private rank(): void {
    const { movers, standing, wide, gone, misfits } = this;
    movers.settle(isMover, gone, misfits);
    standing.settle(isStanding, gone, misfits);
    wide.settle(isWide, gone, misfits);
    if (gone.size > 0) gone.clear();
    if (misfits.length === 0) return;
    for (const body of misfits.splice(0)) this.file(body);
    this.rank();
  }
}

function collect(list: RankedBodies, box: AABB, result: Body[]): void {
  const { bodies, bounds } = list;
  for (let index = list.firstNear(asked, 0); index < bodies.length; index++) {
    if (bounds[6 * index]! > box.upperBound.x) break;
    if (meets(bounds, 6 * index, box)) result.push(bodies[index]!);
  }
}

function areNear(one: Float64Array, a: number, other: Float64Array, b: number): boolean {
  return (
    one[a + 2]! <= other[b + 5]! + NEAR &&
    other[b + 2]! <= one[a + 5]! + NEAR &&
    one[a + 1]! <= other[b + 4]! + NEAR &&
    other[b + 1]! <= one[a + 4]! + NEAR &&
    one[a]! <= other[b + 3]! + NEAR &&
    other[b]! <= one[a + 3]! + NEAR
  );
}

function meets(bounds: Float64Array, at: number, { lowerBound, upperBound }: AABB): boolean {
  return (
    bounds[at]! <= upperBound.x &&
    lowerBound.x <= bounds[at + 3]! &&
    bounds[at + 1]! <= upperBound.y &&
    lowerBound.y <= bounds[at + 4]! &&
    bounds[at + 2]! <= upperBound.z &&
    lowerBound.z <= bounds[at + 5]!
  );
}
