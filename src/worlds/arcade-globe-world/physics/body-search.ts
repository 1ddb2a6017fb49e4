import type { AABB, Body } from 'cannon-es';
import { freshBounds } from '../../../engine/library';
import { emptyList } from '../../../math/lists';
import type { GlobePhysicsRegions } from './globe-physics-regions';

/** The bodies whose bounds meet a box: those of the world, and the static ones that are out of it for now. */
export function bodiesWithin(box: AABB, { world, registry, sourceIndex }: GlobePhysicsRegions, out: Body[]): Body[] {
  const { lowerBound: min, upperBound: max } = box;
  emptyList(out);
  world.broadphase.aabbQuery(world, box, out);
  // Only the index takes bodies out of the world.
  if (!sourceIndex) return out;
  for (const { body } of sourceIndex.near(box)) {
    if (body.world === world || body.shapes.length === 0 || !registry.has(body)) continue;
    // The ball round a body rules out nearly all of them, without working out the bounds of hundreds of shapes.
    const { position, boundingRadius: r } = body;
    if (position.x + r < min.x || position.y + r < min.y || position.z + r < min.z) continue;
    if (position.x - r > max.x || position.y - r > max.y || position.z - r > max.z) continue;
    if (freshBounds(body).overlaps(box)) out.push(body);
  }
  return out;
}
