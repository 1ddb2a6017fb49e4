import type { AABB, Body } from 'cannon-es';

/** The bounds of a body that may have been moved since the last step. */
export function freshBounds(body: Body): AABB {
  if (body.aabbNeedsUpdate) {
    body.updateAABB();
    // The sweep keeps a copy of its own, and the flag that would tell it is gone now.
    if (body.world) body.world.broadphase.dirty = true;
  }
  return body.aabb;
}
