import { type Body, Particle, Vec3 } from 'cannon-es';
import type { Point3 } from '../../../math/vectors';
import type { BodyKit } from '../../contracts/physics-host';
import { MarkedBody } from '../../physics/bodies/marked-body';

/** Collision groups: ordinary bodies 1, trains 2, point actors 4, the planes that keep point actors on the map 16. */
export const POINT_ACTORS = 4;
/** They meet everything but one another. */
const MET_BY_POINT_ACTORS = 1 | 2 | 16;
/** No blast throws them faster, m/s. */
const FASTEST = 35;

/** Readies a world for animals that walk on it; a second call changes nothing. */
export function enablePointActors(physics: BodyKit): Set<Body> {
  if (physics.pointActors) return physics.pointActors;
  const actors = new Set<Body>();
  physics.pointActors = actors;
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
export function createPointActor(physics: BodyKit, { x, y, z }: Point3, { mass = 1.8 } = {}): Body {
  const actors = enablePointActors(physics);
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
  physics.world.addBody(body);
  actors.add(body);
  return body;
}
