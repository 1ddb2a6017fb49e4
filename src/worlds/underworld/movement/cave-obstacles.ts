import { AABB, Body, Quaternion, Vec3 } from 'cannon-es';
import { freshBounds, RayCaster } from '../../../engine/library';
import { emptyList } from '../../../math/lists';
import { clamp, flatLength } from '../../../math/scalars';
import { copyPoint, type Point3 } from '../../../math/vectors';
import { BucketGrid, spansBounds } from '../rock/bucket-grid';
import type { NavigationHost } from './cave-navigation';

/** Smaller or lighter loose things are trodden over: m, kg. */
const SMALLEST = 1.5;
const LIGHTEST = 70;
/** How far a machine's arm may swing out of the box that it was indexed by, m. */
const SWING = 10;
const BOTH_FACES = {};

const start = new Vec3();
const end = new Vec3();
const offset = new Vec3();
const turn = new Quaternion();
const shapeBox = new AABB();

/** What stands in a creature's way, whether or not the physics has it streamed in. */
export class CaveObstacles {
  private readonly standing: BucketGrid<Body>;
  private indexed = -1;
  /** Obstacles that the index doesn't know, as of that time of the clock. */
  private readonly walkBodies: Body[] = [];
  private walkBodiesAt = Number.NaN;
  private readonly nearby: Body[] = [];
  private readonly crossed: Body[] = [];
  private readonly caster = new RayCaster();

  constructor(private readonly host: NavigationHost) {
    this.standing = new BucketGrid(host.expanse);
  }

  /** Rock, anything static but the ground, and heavy loose things. */
  blocksWalk(from: Readonly<Point3>, to: Readonly<Point3>, own?: Body): boolean {
    return this.host.expanse.blocks(from, to) || this.cast(this.gather(from, to, own, true), from, to);
  }

  /** Rock and anything static, the ground too. */
  blocksFlight(from: Readonly<Point3>, to: Readonly<Point3>, own?: Body): boolean {
    const { expanse, physics } = this.host;
    if (expanse.blocks(from, to)) return true;
    const bodies = this.gather(from, to, own, false);
    if (physics.ground) bodies.push(physics.ground);
    return this.cast(bodies, from, to);
  }

  /** Whether nothing that stands reaches into that radius between two heights over the point. */
  hasRoom({ x, y, z }: Readonly<Point3>, radius: number, low: number, high: number): boolean {
    this.refresh();
    start.set(x - radius, y + low, z - radius);
    end.set(x + radius, y + high, z + radius);
    return this.standing.gather(start, end, 0, this.nearby).every((body) => {
      if (!spansBounds(start, end, boundsOf(body))) return true;
      return body.shapes.every((shape, index) => {
        body.pointToWorldFrame(body.shapeOffsets[index]!, offset);
        body.quaternion.mult(body.shapeOrientations[index]!, turn);
        shape.calculateWorldAABB(offset, turn, shapeBox.lowerBound, shapeBox.upperBound);
        const { lowerBound, upperBound } = shapeBox;
        const away = flatLength(clamp(x, lowerBound.x, upperBound.x) - x, clamp(z, lowerBound.z, upperBound.z) - z);
        return away >= radius || !spansBounds(start, end, shapeBox);
      });
    });
  }

  private cast(bodies: readonly Body[], from: Readonly<Point3>, to: Readonly<Point3>): boolean {
    return (
      bodies.length > 0 &&
      this.caster.cast(bodies, copyPoint(from, start), copyPoint(to, end), BOTH_FACES, 'any', undefined)
    );
  }

  private gather(from: Readonly<Point3>, to: Readonly<Point3>, own: Body | undefined, withLoose: boolean): Body[] {
    this.refresh();
    const { crossed } = this;
    emptyList(crossed);
    for (const body of this.standing.gather(from, to, 0, this.nearby)) {
      if (body !== own && spansBounds(from, to, boundsOf(body))) crossed.push(body);
    }
    for (const body of this.walkBodies) {
      if (body !== own && (withLoose || body.type === Body.STATIC) && spansBounds(from, to, body.aabb))
        crossed.push(body);
    }
    return crossed;
  }

  private refresh(): void {
    const { world, regions, ground, tank } = this.host.physics;
    // Structures come only while the cave is built, and only go afterwards.
    if (regions.registry.size !== this.indexed) {
      this.indexed = regions.registry.size;
      this.standing.clear();
      for (const body of regions.registry) {
        if (body.caveSurface || body.shapes.length === 0) continue;
        const { lowerBound, upperBound } = boundsOf(body);
        this.standing.add(body, lowerBound, upperBound, SWING);
      }
    }
    const now = this.host.clock();
    if (now === this.walkBodiesAt) return;
    this.walkBodiesAt = now;
    emptyList(this.walkBodies);
    for (const body of world.bodies) {
      if (body.caveSurface || body === ground || body === tank || !body.collisionResponse) continue;
      if (body.type === Body.STATIC ? regions.registry.has(body) : !isBulky(body)) continue;
      freshBounds(body);
      this.walkBodies.push(body);
    }
  }
}

function isBulky({ type, boundingRadius, isDebris, mass }: Body): boolean {
  return type === Body.DYNAMIC && boundingRadius >= SMALLEST && (isDebris === true || mass >= LIGHTEST);
}

/** Nobody clears the flag of a body that is streamed out, so its bounds would be worked out at every question. */
function boundsOf(body: Body): AABB {
  if (!body.world && body.aabbNeedsUpdate) body.updateAABB();
  return freshBounds(body);
}
