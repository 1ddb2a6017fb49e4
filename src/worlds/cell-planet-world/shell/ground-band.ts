import type { BufferGeometry, Vector3 } from 'three';
import { lerp } from '../../../math/scalars';
import { ringOfCircles } from '../../../models/kit/warning-marks';

/** The ground at so many metres to the right of a place and ahead of it, lifted. */
type GroundAt = (x: number, z: number, lift: number) => Vector3;

const SEGMENTS = 48;
/** m above the ground, and between two circles of a wide band: a longer triangle would dive under a hump. */
const LIFT = 0.065;
const CIRCLE_GAP = 1.5;

/** For a material on such a band: the drawn ground is coarser than the true one, and would cut holes into it. */
export const OVER_GROUND = { polygonOffset: true, polygonOffsetFactor: -4, polygonOffsetUnits: -8 };

/** A ring that follows the ground. Its vertex colours fade from `innerAlpha` at its inner edge to 1 at its outer. */
export function groundBand(groundAt: GroundAt, inner: number, outer: number, innerAlpha = 1): BufferGeometry {
  const gaps = Math.max(1, Math.ceil((outer - inner) / CIRCLE_GAP));
  const circles = Array.from({ length: gaps + 1 }, (_, circle) => ({
    radius: lerp(inner, outer, circle / gaps),
    tint: [1, 1, 1, lerp(innerAlpha, 1, (circle / gaps) ** 2)],
  }));
  const band = ringOfCircles(circles, SEGMENTS);
  const places = band.getAttribute('position');
  for (let index = 0; index < places.count; index++) {
    places.setXYZ(index, ...groundAt(places.getX(index), places.getZ(index), LIFT).toArray());
  }
  band.computeVertexNormals();
  return band;
}
