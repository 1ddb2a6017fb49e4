/*
 * Turns a live physics body into plain data: its motion and settings, its shapes with their
 * places, and the box that it fills. captureBody hands each shape to captureShape by its index,
 * unless the caller passes a ready record for that very shape. captureBounds stands apart from
 * both and prefers the body to the drawing.
 */
import { type Body, Box, ConvexPolyhedron, type Shape, Sphere, type Vec3 } from 'cannon-es';
import { Box3, type Object3D } from 'three';
import { toQuadruple, toTriple } from '../../../math/vectors';
import type { CapturedBody, CapturedBounds } from '../../contracts/original-world';
import type { CapturedShape } from '../../contracts/structure-blueprint';
import { freshBounds } from '../../physics/bodies/fresh-bounds';

/** `known` are shapes of the body that have been written down before. */
export function captureBody(body: Body, known?: ReadonlyMap<Shape, CapturedShape>): CapturedBody {
  const { mass, type, sleepState, linearDamping, angularDamping, blastTransmission, crushMass } = body;
  return {
    position: toTriple(body.position),
    quaternion: toQuadruple(body.quaternion),
    mass,
    type,
    velocity: toTriple(body.velocity),
    angularVelocity: toTriple(body.angularVelocity),
    sleepState,
    blastTransmission: blastTransmission ?? null,
    crushMass: crushMass ?? null,
    linearDamping,
    angularDamping,
    shapes: body.shapes.map((shape, index) => known?.get(shape) ?? captureShape(body, index)),
  };
}

/**
 * Shapes, offsets and orientations are parallel arrays, so one index picks all three. An index
 * outside them, such as the -1 of a failed indexOf, throws instead of giving a half-filled record.
 */
export function captureShape(body: Body, index: number): CapturedShape {
  const shape = body.shapes[index];
  const offset = body.shapeOffsets[index];
  const orientation = body.shapeOrientations[index];
  if (!shape || !offset || !orientation) throw new Error('Part collider is absent from source body');
  const { type, collisionResponse, collisionFilterGroup, collisionFilterMask } = shape;
  // Spreading false adds no keys, so each shape gets only the measures of its own class. A
  // Cylinder is a ConvexPolyhedron in cannon-es and is therefore kept as vertices and faces.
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

/** What the entity fills of the world: by its body, or by its drawing where it has none. */
export function captureBounds(body: Body | undefined, root: Object3D | undefined): CapturedBounds | null {
  if (body && body.shapes.length > 0) {
    const { lowerBound, upperBound } = freshBounds(body);
    return { min: toTriple(lowerBound), max: toTriple(upperBound) };
  }
  // A root that draws nothing gives an empty box with infinite corners, which must not reach the
  // capture; it becomes null.
  const box = root && new Box3().setFromObject(root);
  return box && !box.isEmpty() ? { min: toTriple(box.min), max: toTriple(box.max) } : null;
}
