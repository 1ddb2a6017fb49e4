import { type AABB, Body, type World } from 'cannon-es';
import { freshBounds } from './fresh-bounds';

/** What rests on something is pressed into it by less than this, m. */
const REACH = 0.1;

/**
 * Wakes what may have leant on a thing that is gone now, and all that leans on that in turn: a sleeping body doesn't
 * notice by itself and would hang in the air.
 */
export function wakeAround(world: World, gone: AABB): void {
  const { bodies } = world;
  for (let index = 0; index < bodies.length; index++) {
    const body = bodies[index]!;
    if (body.sleepState !== Body.SLEEPING || body.type !== Body.DYNAMIC) continue;
    const bounds = freshBounds(body);
    if (!isNear(bounds, gone)) continue;
    body.wakeUp();
    wakeAround(world, bounds);
  }
}

function isNear(a: AABB, b: AABB): boolean {
  return (
    a.lowerBound.x < b.upperBound.x + REACH &&
    b.lowerBound.x < a.upperBound.x + REACH &&
    a.lowerBound.y < b.upperBound.y + REACH &&
    b.lowerBound.y < a.upperBound.y + REACH &&
    a.lowerBound.z < b.upperBound.z + REACH &&
    b.lowerBound.z < a.upperBound.z + REACH
  );
}
