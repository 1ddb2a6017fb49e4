import { type Body, Box, ConvexPolyhedron, Sphere, type Vec3 } from 'cannon-es';
import { toQuadruple, toTriple } from '../../../math/vectors';
import type { CapturedShape } from '../../contracts/structure-blueprint';

export function captureShape(body: Body, index: number): CapturedShape {
  const shape = body.shapes[index];
  const offset = body.shapeOffsets[index];
  const orientation = body.shapeOrientations[index];
  if (!shape || !offset || !orientation) throw new Error('Part collider is absent from source body');
  const { type, collisionResponse, collisionFilterGroup, collisionFilterMask } = shape;
  return {
    type,
    collisionResponse,
    collisionFilterGroup,
    collisionFilterMask,
    position: toTriple(offset),
    quaternion: toQuadruple(orientation),
    ...(shape instanceof Box && { halfExtents: toTriple(shape.halfExtents) }),
    ...(shape instanceof Sphere && { radius: shape.radius }),
    ...(shape instanceof ConvexPolyhedron && {
      vertices: shape.vertices.map((vertex: Vec3) => toTriple(vertex)),
      faces: shape.faces.map((face) => [...face]),
    }),
  };
}
