import { AABB, type Body, Box, type Shape, Vec3 } from 'cannon-es';
import { Vector3 } from 'three';
import { ENEMY_BODY } from '../../../engine/library';
import { areCloserThan, copyPoint, type Point3, type Rotation } from '../../../math/vectors';
import { emptyBox, orientedBox, shapeOverlapsBox, sphereTouchesBox } from '../physics/shape-overlap';
import type { GlobeHost } from '../world/collaborators';
import type { Occupant } from './combat-callbacks';

/** The cosine of the steepest slope on which a tank stands. */
export const STEEPEST = 0.4;

const USUAL_HALF = new Vec3(ENEMY_BODY.size.x / 2, ENEMY_BODY.size.y / 2, ENEMY_BODY.size.z / 2);
/** Whoever drives asks in every step: the bodies round him are kept for so many seconds and metres of his way. */
const KEPT = { seconds: 0.2, way: 3.5 };
/** How far another body gets in that time, m. */
const OTHERS_WAY = 5;

interface Surroundings {
  readonly centre: Vector3;
  until: number;
  bodies: readonly Body[];
}

const bounds = new AABB();
const middle = new Vector3();
const inWorld = new Vec3();
const inBody = new Vec3();
const hull = emptyBox();
const presentHull = emptyBox();

/** Whether there is room for a tank. The player's own never stands in the way. */
export class Occupancy {
  private readonly surroundings = new WeakMap<Body, Surroundings>();

  constructor(private readonly host: Pick<GlobeHost, 'surface' | 'physics'>) {}

  readonly canOccupy = (point: Vector3, entity?: Occupant | null): boolean => {
    const { up, radial, quaternion } = this.host.surface.frameAt(point, entity?.direction);
    if (up.dot(radial) < STEEPEST) return false;
    return this.isHullClear(middle.copy(point).addScaledVector(up, ENEMY_BODY.height), quaternion, entity?.body);
  };

  readonly isHullClear = (centre: Vector3, attitude: Rotation, own?: Body): boolean => {
    const { physics } = this.host;
    const half = own?.shapes.find(isBox)?.halfExtents ?? USUAL_HALF;
    const reach = half.length();
    orientedBox(centre, half, attitude, hull);
    if (own) orientedBox(own.position, half, own.quaternion, presentHull);
    for (const body of own ? this.bodiesRound(own, centre, reach) : this.bodiesWithin(centre, reach)) {
      if (body === own || body === physics.tank || !body.collisionResponse) continue;
      if (!Number.isFinite(body.boundingRadius) || !areCloserThan(centre, body.position, body.boundingRadius + reach))
        continue;
      if (physics.isTerrainBody(body) || physics.pointActors?.has(body)) continue;
      if (barsHull(body, centre, reach, own)) return false;
    }
    return true;
  };

  private bodiesRound(own: Body, centre: Vector3, reach: number): readonly Body[] {
    const { elapsed } = this.host.physics;
    const kept = this.surroundings.get(own);
    if (kept && elapsed < kept.until && kept.centre.distanceTo(centre) < KEPT.way) return kept.bodies;
    // A look at a place far ahead must not cost the driver his own surroundings.
    if (centre.distanceTo(own.position) > KEPT.way) return this.bodiesWithin(centre, reach);
    const bodies = [...this.bodiesWithin(centre, reach + KEPT.way + OTHERS_WAY)];
    this.surroundings.set(own, { centre: centre.clone(), until: elapsed + KEPT.seconds, bodies });
    return bodies;
  }

  private bodiesWithin({ x, y, z }: Point3, reach: number): readonly Body[] {
    bounds.lowerBound.set(x - reach, y - reach, z - reach);
    bounds.upperBound.set(x + reach, y + reach, z + reach);
    return this.host.physics.bodiesWithin(bounds);
  }
}

const isBox = (shape: Shape): shape is Box => shape instanceof Box;

/** A house has hundreds of shapes: their balls rule out nearly all of them. */
function barsHull(body: Body, centre: Vector3, reach: number, own?: Body): boolean {
  body.pointToLocalFrame(copyPoint(centre, inWorld), inBody);
  for (let index = 0; index < body.shapes.length; index++) {
    const { collisionResponse, boundingSphereRadius } = body.shapes[index]!;
    const offset = body.shapeOffsets[index]!;
    if (!collisionResponse || inBody.distanceSquared(offset) > (reach + boundingSphereRadius) ** 2) continue;
    const ball = body.pointToWorldFrame(offset, inWorld);
    if (!sphereTouchesBox(hull, ball, boundingSphereRadius) || !shapeOverlapsBox(hull, body, index)) continue;
    // A hatch or a wreck may have moved into a tank that stood still. It may drive out, or it would stand for good.
    const isLeaving = own && centre.distanceToSquared(ball) >= own.position.distanceSquared(ball);
    if (!isLeaving || !shapeOverlapsBox(presentHull, body, index)) return true;
  }
  return false;
}
