import {
  type Body,
  type Box,
  type ConvexPolyhedron,
  type Heightfield,
  Shape,
  type Sphere,
  Transform,
  Vec3,
} from 'cannon-es';
import type { Point3 } from '../../../math/vectors';
import type { BodyRegions, PhysicsHost } from '../../contracts/physics-host';
import { freshBounds } from '../bodies/fresh-bounds';
import { sampleField } from '../collision/field-surface';
import { vec } from '../vectors';

const local = new Vec3();
const inShape = new Vec3();
const surface = { z: 0, nx: 0, ny: 0, nz: 1 };

export function isCameraObstacle(body: Body): boolean {
  return body.cameraObstacle !== false && body.debrisRole !== 'cosmetic';
}

/** The share 0..1 of a segment that a camera may use before it meets an obstacle. */
export function cameraFraction(host: PhysicsHost, from: Point3, to: Point3, margin = 0.85): number {
  const start = vec(from);
  const end = vec(to);
  const length = start.distanceTo(end);
  host.regions.ensure(start.vadd(end).scale(0.5), length / 2 + 3);
  if (length < 0.01) return 1;
  let free = length;
  host.world.raycastAll(start, end, { skipBackfaces: true }, ({ body, distance }) => {
    if (body && body !== host.tank && isCameraObstacle(body)) free = Math.min(free, Math.max(0, distance - margin));
  });
  return free / length;
}

/** The bodies that a camera may be inside of. */
interface CameraProbe extends Pick<PhysicsHost, 'tank' | 'ground'> {
  readonly world: { readonly bodies: readonly Body[] };
  readonly regions: Pick<BodyRegions, 'ensure'>;
}

/** Whether a point lies inside no obstacle; the ground doesn't count. */
export function cameraPointClear(host: CameraProbe, { x, y, z }: Point3, margin = 0.2): boolean {
  if (!Number.isFinite(x + y + z)) return false;
  const reach = Number.isFinite(margin) ? Math.max(0, margin) : 0.2;
  host.regions.ensure({ x, y, z }, 4);
  for (const body of host.world.bodies) {
    if (body === host.tank || body === host.ground || !body.collisionResponse || !isCameraObstacle(body)) continue;
    const { lowerBound, upperBound } = freshBounds(body);
    if (x < lowerBound.x - reach || y < lowerBound.y - reach || z < lowerBound.z - reach) continue;
    if (x > upperBound.x + reach || y > upperBound.y + reach || z > upperBound.z + reach) continue;
    local.set(x, y, z);
    if (isInside(body, local, reach)) return false;
  }
  return true;
}

function isInside(body: Body, point: Vec3, margin: number): boolean {
  Transform.pointToLocalFrame(body.position, body.quaternion, point, local);
  return body.shapes.some((shape, index) => {
    Transform.pointToLocalFrame(body.shapeOffsets[index]!, body.shapeOrientations[index]!, local, inShape);
    return pointInsideShape(shape, inShape, margin);
  });
}

/** The point is in the shape's own frame. */
export function pointInsideShape(shape: Shape, point: Vec3, margin: number): boolean {
  switch (shape.type) {
    case Shape.types.HEIGHTFIELD:
      return pointInsideField(shape as Heightfield, point, margin);
    case Shape.types.BOX: {
      const { halfExtents } = shape as Box;
      return (
        Math.abs(point.x) <= halfExtents.x + margin &&
        Math.abs(point.y) <= halfExtents.y + margin &&
        Math.abs(point.z) <= halfExtents.z + margin
      );
    }
    case Shape.types.SPHERE:
      return point.length() <= (shape as Sphere).radius + margin;
    case Shape.types.CONVEXPOLYHEDRON:
    case Shape.types.CYLINDER: {
      const { faces, faceNormals, vertices } = shape as ConvexPolyhedron;
      return faceNormals.every((normal, face) => {
        const corner = vertices[faces[face]?.[0] as number]!;
        return normal.dot(point) - normal.dot(corner) <= margin;
      });
    }
    default:
      return point.length() <= shape.boundingSphereRadius + margin;
  }
}

/** A field is solid down to a floor well below its lowest ground. */
function pointInsideField(field: Heightfield, { x, y, z }: Vec3, margin: number): boolean {
  const { data, elementSize, minValue } = field;
  const width = (data.length - 1) * elementSize;
  const depth = (data[0]!.length - 1) * elementSize;
  if (x < -margin || x > width + margin || y < -margin || y > depth + margin) return false;
  const inX = Math.min(Math.max(x, 0), width - 1e-7);
  const inY = Math.min(Math.max(y, 0), depth - 1e-7);
  if (!sampleField(field, inX, inY, surface)) return false;
  const column = Math.floor(inX / elementSize);
  const row = Math.floor(inY / elementSize);
  const near = data[column]!;
  const far = data[column + 1]!;
  const corners = [near[row], near[row + 1], far[row], far[row + 1]] as number[];
  const middle = (Math.min(...corners) + (minValue ?? 0)) / 2;
  const floor = middle - Math.abs(middle) - 1;
  return z <= surface.z + margin && z >= floor - margin;
}
