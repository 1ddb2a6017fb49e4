import { type Body, Box, ConvexPolyhedron, Sphere, Vec3 } from 'cannon-es';

const corner = new Vec3();
const centre = new Vec3();

/**
 * Moves the origin of a loose body to its centre of mass, where cannon-es takes it to be: a gable that turned about
 * the corner of its model would rock on its edge for ever. The shapes keep their places in the world once the body
 * stands at the point that is returned, given in the model's frame.
 */
export function balance(body: Body): Vec3 {
  const middle = new Vec3();
  let volume = 0;
  for (const [index, shape] of body.shapes.entries()) {
    const part = shape instanceof ConvexPolyhedron ? measureHull(shape) : measureSimple(shape);
    body.shapeOrientations[index]!.vmult(centre, centre);
    centre.vadd(body.shapeOffsets[index]!, centre);
    middle.addScaledVector(part, centre, middle);
    volume += part;
  }
  if (volume <= 0) return middle.set(0, 0, 0);
  middle.scale(1 / volume, middle);
  for (const offset of body.shapeOffsets) offset.vsub(middle, offset);
  body.updateMassProperties();
  body.updateBoundingRadius();
  return middle;
}

/** Volume; the centre is the origin. */
function measureSimple(shape: unknown): number {
  centre.setZero();
  if (shape instanceof Box) return 8 * shape.halfExtents.x * shape.halfExtents.y * shape.halfExtents.z;
  return shape instanceof Sphere ? (4 / 3) * Math.PI * shape.radius ** 3 : 0;
}

/** Volume and centre of a hull, summed over the pyramids from the origin to its faces. */
function measureHull({ vertices, faces }: ConvexPolyhedron): number {
  let volume = 0;
  centre.setZero();
  for (const face of faces) {
    const a = vertices[face[0]!]!;
    for (let index = 1; index < face.length - 1; index++) {
      const b = vertices[face[index]!]!;
      const c = vertices[face[index + 1]!]!;
      b.cross(c, corner);
      const part = a.dot(corner) / 6;
      volume += part;
      centre.addScaledVector(part / 4, a, centre);
      centre.addScaledVector(part / 4, b, centre);
      centre.addScaledVector(part / 4, c, centre);
    }
  }
  if (volume > 0) centre.scale(1 / volume, centre);
  return volume;
}
