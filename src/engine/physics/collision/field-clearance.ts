import { type Body, type Heightfield, Quaternion, Shape, Vec3 } from 'cannon-es';
import { NEAR } from './manifold';

const { BOX, CONVEXPOLYHEDRON, CYLINDER } = Shape.types;

const inverse = new Quaternion();
const middle = new Vec3();

/**
 * An early out before the narrow phase. Whether a body hangs so high over a height field that none of its shapes can
 * touch it. One look at the ground below its bounds spares flying debris, ships and airships hundreds of tests in every
 * step.
 */
export function isClearOfField({ aabb, shapes }: Body, ground: Body): boolean {
  const field = ground.shapes[0] as Heightfield;
  const { lowerBound, upperBound } = aabb;
  ground.quaternion.conjugate(inverse);
  lowerBound.vadd(upperBound, middle);
  middle.scale(0.5, middle);
  middle.vsub(ground.position, middle);
  inverse.vmult(middle, middle);
  const { x, y, z, w } = inverse;
  const wide = (upperBound.x - lowerBound.x) / 2;
  const high = (upperBound.y - lowerBound.y) / 2;
  const deep = (upperBound.z - lowerBound.z) / 2;
  const across =
    Math.abs(1 - 2 * (y * y + z * z)) * wide + 2 * (Math.abs(x * y - w * z) * high + Math.abs(x * z + w * y) * deep);
  const along =
    Math.abs(1 - 2 * (x * x + z * z)) * high + 2 * (Math.abs(x * y + w * z) * wide + Math.abs(y * z - w * x) * deep);
  const down =
    Math.abs(1 - 2 * (x * x + y * y)) * deep + 2 * (Math.abs(x * z - w * y) * wide + Math.abs(y * z + w * x) * high);
  return isBelow(field, middle.x, middle.y, across, along, middle.z - down) && shapes.every(isSolid);
}

/** Spheres and points measure their way to the ground in other ways than by what lies straight below them. */
function isSolid({ type }: Shape): boolean {
  return type === BOX || type === CONVEXPOLYHEDRON || type === CYLINDER;
}

/** Whether the surface round (x, y) lies below a height, with room for the margin of contacts on its steepest face. */
function isBelow(
  { data, elementSize }: Heightfield,
  x: number,
  y: number,
  across: number,
  along: number,
  height: number,
): boolean {
  const firstColumn = Math.max(0, Math.floor((x - across) / elementSize));
  const lastColumn = Math.min(data.length - 1, Math.ceil((x + across) / elementSize));
  const firstRow = Math.max(0, Math.floor((y - along) / elementSize));
  const lastRow = Math.min(data[0]!.length - 1, Math.ceil((y + along) / elementSize));
  let lowest = Number.POSITIVE_INFINITY;
  let highest = Number.NEGATIVE_INFINITY;
  for (let column = firstColumn; column <= lastColumn; column++) {
    const heights = data[column]!;
    for (let row = firstRow; row <= lastRow; row++) {
      const value = heights[row]!;
      if (value > height) return false;
      if (value > highest) highest = value;
      if (value < lowest) lowest = value;
    }
  }
  const steepness = (highest - lowest) / elementSize;
  return highest + NEAR * Math.sqrt(1 + 2 * steepness * steepness) < height;
}
