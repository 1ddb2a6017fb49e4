import { BufferAttribute, type BufferGeometry, RingGeometry, type Vector3 } from 'three';

/** The ground at so many metres to the right of a place and ahead of it, lifted. */
export type GroundAt = (x: number, z: number, lift: number) => Vector3;

const SEGMENTS = 48;
/** m above the ground, and between two circles of a wide band: a longer triangle would dive under a hump. */
const LIFT = 0.065;
const CIRCLE_GAP = 1.5;

/** For a material on such a band: the drawn ground is coarser than the true one, and would cut holes into it. */
export const OVER_GROUND = { polygonOffset: true, polygonOffsetFactor: -4, polygonOffsetUnits: -8 };

/** A ring that follows the ground. Its vertex colours fade from `innerAlpha` at its inner edge to 1 at its outer. */
export function groundBand(groundAt: GroundAt, inner: number, outer: number, innerAlpha = 1): BufferGeometry {
  const band = new RingGeometry(inner, outer, SEGMENTS, Math.ceil((outer - inner) / CIRCLE_GAP));
  const positions = band.getAttribute('position');
  const colours = new BufferAttribute(new Float32Array(4 * positions.count).fill(1), 4);
  for (let index = 0; index < positions.count; index++) {
    const [x, z] = [positions.getX(index), -positions.getY(index)];
    const outwards = (Math.hypot(x, z) - inner) / (outer - inner);
    colours.setW(index, innerAlpha + (1 - innerAlpha) * outwards ** 2);
    positions.setXYZ(index, ...groundAt(x, z, LIFT).toArray());
  }
  band.setAttribute('color', colours).computeVertexNormals();
  return band;
}
