import { type Body, Cylinder, Quaternion, type Shape, Sphere, Vec3 } from 'cannon-es';
import { BlockShape, HullShape } from '../../../../engine/library';
import { copyPoint, copyRotation } from '../../../../math/vectors';
import type { ColliderDescriptor, ColliderSolid, CompoundPart, RotationLike, VectorLike } from './collider-descriptor';

const toVec3 = (vector: VectorLike): Vec3 => copyPoint(vector, new Vec3());

export function colliderShape(solid: ColliderSolid): Shape {
  const { type } = solid;
  switch (solid.type) {
    case 'box':
      return new BlockShape(toVec3(solid.halfExtents));
    case 'sphere':
      return new Sphere(solid.radius);
    case 'convex':
      return new HullShape({ vertices: solid.vertices.map(toVec3), faces: solid.faces.map((face) => [...face]) });
    case 'cylinder': {
      const { radius, radiusTop = radius, radiusBottom = radius, height, segments = 8 } = solid;
      return new Cylinder(radiusTop, radiusBottom, height, segments);
    }
    default:
      throw new Error(`Unsupported cell organelle collider: ${type}`);
  }
}

function addSolid(body: Body, solid: ColliderSolid, offset?: VectorLike, orientation?: RotationLike): void {
  body.addShape(
    colliderShape(solid),
    offset && toVec3(offset),
    orientation && copyRotation(orientation, new Quaternion()),
  );
}

/** Call it while the body is unturned: cannon-es takes the inertia from the bounds at that moment. */
export function addCompound(body: Body, parts: readonly CompoundPart[]): void {
  for (const part of parts) addSolid(body, part, part.offset ?? part.position, part.orientation ?? part.quaternion);
}

/** Gives a body the descriptor's shapes in place of its own, and leaves it unturned. */
export function reshape(body: Body, descriptor: ColliderDescriptor): void {
  body.quaternion.set(0, 0, 0, 1);
  while (body.shapes.length > 0) body.removeShape(body.shapes.at(-1)!);
  if (descriptor.type === 'compound') addCompound(body, descriptor.shapes);
  else addSolid(body, descriptor, descriptor.offset, descriptor.orientation);
}
