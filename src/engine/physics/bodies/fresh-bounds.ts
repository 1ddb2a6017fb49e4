import type { AABB, Body } from 'cannon-es';

/** The bounds of a body that may have been moved since the last step. */
export function freshBounds(body: Body): AABB {
  if (body.aabbNeedsUpdate) {
    body.updateAABB();
    // The search for pairs keeps a copy of its own and goes by the flag.
    body.aabbNeedsUpdate = true;
  }
  return body.aabb;
}
