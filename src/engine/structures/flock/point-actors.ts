import { type Body, Particle, Vec3 } from 'cannon-es';
import type { Point3 } from '../../../math/vectors';
import type { StructureContext } from '../../contracts/structure-context';
import { groundOf } from '../../ground-frame/ground-of';
import { MarkedBody } from '../../physics/bodies/marked-body';
import { ContactFinder } from '../../physics/collision/contact-finder';

/** Collision groups: ordinary bodies 1, trains 2, point actors 4, the planes that keep point actors on the map 16. */
const POINT_ACTORS = 4;
/** They meet everything but one another. */
const MET_BY_POINT_ACTORS = 1 | 2 | 16;
/** No blast throws them faster, m/s. */
const FASTEST = 35;

type Home = Pick<StructureContext, 'physics' | 'surface'>;

/** Readies a world for animals that walk on it; a second call changes nothing. */
export function enablePointActors(ctx: Home): Set<Body> {
  const { physics } = ctx;
  if (physics.pointActors) return physics.pointActors;
  const actors = new Set<Body>();
  physics.pointActors = actors;
  const { narrowphase } = physics.world;
  if (ctx.surface && narrowphase instanceof ContactFinder) {
    narrowphase.planet = { ground: groundOf(ctx), isTerrain: (body) => physics.isTerrainBody?.(body) === true };
  }
  // Between the solver and the motion of each step.
  physics.world.addEventListener('preStep', () => {
    for (const { velocity } of actors) {
      const speed = velocity.length();
      if (speed > FASTEST) velocity.scale(FASTEST / speed, velocity);
    }
  });
  return actors;
}

/** A body without size that never tips over, kg. */
export function createPointActor(ctx: Home, { x, y, z }: Point3, { mass = 1.8 } = {}): Body {
  const actors = enablePointActors(ctx);
  const filter = { collisionFilterGroup: POINT_ACTORS, collisionFilterMask: MET_BY_POINT_ACTORS };
  const body = new MarkedBody({
    mass,
    position: new Vec3(x, y, z),
    fixedRotation: true,
    linearDamping: 0.12,
    sleepSpeedLimit: 0.08,
    sleepTimeLimit: 1,
    ...filter,
  });
  body.addShape(Object.assign(new Particle(), filter));
  body.cameraObstacle = false;
  body.isPointActor = true;
  ctx.physics.world.addBody(body);
  actors.add(body);
  return body;
}
