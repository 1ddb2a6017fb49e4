import { type Body, Vec3 } from 'cannon-es';
import type { Point3 } from '../../../math/vectors';
import type { HingeLink, PhysicsHost, PoseTarget } from '../../contracts/physics-host';
import { upAt } from '../local-up';
import { vec } from '../vectors';
import { freshBounds } from './fresh-bounds';
import { wakeAround } from './waking';

/** What flies faster leaves the picture, and is through a wall before the next step can see it, m/s. */
const FASTEST_THROW = 30;

const place = new Vec3();

/** A push at a point of the world, N·s. */
export function impulse(body: Body, point: Point3, push: Point3): void {
  body.wakeUp();
  body.applyImpulse(vec(push), vec(point).vsub(body.position));
}

/** An explosion pushes low and off centre, and a little upward, so that bodies lift and tumble. */
export function blast(
  host: PhysicsHost,
  body: Body,
  centre: Point3,
  radius: number,
  strength: number,
  scale = 1,
): void {
  const away = body.position.vsub(vec(centre));
  const distance = away.length();
  if (distance > radius) return;
  away.scale(1 / Math.max(0.01, distance), away);
  const up = upAt(host, body.position, new Vec3());
  const aside = away.vsub(up.scale(away.dot(up)));
  const at = body.position.vsub(aside.scale(0.25)).vsub(up.scale(0.2));
  const push = strength * (1 - distance / radius) ** 2 * scale;
  const before = body.velocity.length();
  impulse(body, at, away.vadd(up.scale(0.25)).scale(Math.min(push, FASTEST_THROW * body.mass)));
  // A wreck's pieces feel several blasts in one step.
  const speed = body.velocity.length();
  const most = Math.max(before, FASTEST_THROW);
  if (speed > most) body.velocity.scale(most / speed, body.velocity);
}

/** The ground always holds. */
const always = (): boolean => true;

/** Hangs a body on the ground along an axis given in the world. */
export function temporaryHinge(
  host: PhysicsHost,
  body: Body,
  [a, b]: readonly [Point3, Point3],
): HingeLink | undefined {
  const { ground, links } = host;
  return (
    ground && links.hinge(body, ground, ground.pointToLocalFrame(vec(a)), ground.pointToLocalFrame(vec(b)), always)
  );
}

export function sync(object: PoseTarget, { position, quaternion, modelOrigin }: Body): void {
  place.copy(position);
  if (modelOrigin) {
    quaternion.vmult(modelOrigin, place);
    place.vadd(position, place);
  }
  object.position.set(place.x, place.y, place.z);
  object.quaternion.set(quaternion.x, quaternion.y, quaternion.z, quaternion.w);
}

/** Takes a body out of everything that knows it. */
export function remove(host: PhysicsHost, body: Body | undefined): void {
  if (!body) return;
  host.boulders.delete(body);
  host.kinetics.delete(body);
  host.pointActors?.delete(body);
  host.links.dropBody(body);
  host.regions.remove(body);
  if (body.world !== host.world) return;
  host.world.removeBody(body);
  wakeAround(host.world, freshBounds(body));
}
