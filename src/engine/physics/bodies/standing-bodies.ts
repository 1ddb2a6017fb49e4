/*
 * Builds bodies that don't fall, and the shapes on them. A caller makes a body first, then hangs
 * boxes or hulls on it; both kinds go through `hang`, which writes straight into the lists of a
 * static body and leaves other bodies to cannon-es. The returned shape is the handle by which
 * `removeBlock` finds it again, takes it off and wakes what slept against it. `ramp` runs the
 * whole path at once, with a single hull.
 */
import { AABB, Body, type ConvexPolyhedron, Quaternion, type Shape, Vec3 } from 'cannon-es';
import type { Point3, Rotation } from '../../../math/vectors';
import type { ConvexData, PhysicsHost } from '../../contracts/physics-host';
import { standingAt } from '../local-up';
import { quat, vec } from '../vectors';
import { BlockShape } from './block-shape';
import { HullShape } from './hull-shape';
import { MarkedBody } from './marked-body';
import { wakeAround } from './waking';

/** A static body without shapes: houses and props hang theirs on it. */
export function compound({ world, regions }: PhysicsHost, position: Point3, quaternion: Rotation): Body {
  const body = new MarkedBody({ mass: 0, position: vec(position), quaternion: quat(quaternion) });
  world.addBody(body);
  return regions.register(body);
}

export function kinematicBox({ world }: PhysicsHost, position: Point3, size: Point3): Body {
  // Mass 0 alone would make the body static; the explicit type keeps it kinematic, so that its
  // velocity moves it.
  const body = new MarkedBody({ mass: 0, type: Body.KINEMATIC, position: vec(position) });
  body.blastTransmission = 0.2;
  body.addShape(new BlockShape(vec(size).scale(0.5)));
  world.addBody(body);
  return body;
}

export function block(body: Body, size: Point3, offset: Point3, quaternion?: Rotation): Shape {
  return hang(body, new BlockShape(vec(size).scale(0.5)), vec(offset), quaternion);
}

/** The hull keeps its place, but its own origin moves to the mean of its vertices, where cannon-es wants it. */
export function convex(
  body: Body,
  scale: Point3,
  offset: Point3,
  quaternion: Rotation | undefined,
  hull: ConvexData,
): ConvexPolyhedron {
  const vertices = hull.vertices.map(([x, y, z]) => new Vec3(x * scale.x, y * scale.y, z * scale.z));
  const mean = new Vec3();
  // For the default ramp the heights 0, 0, 0, 0, 3, 3 give a mean of 1, and the z values -6, -6,
  // 6, 6, 6, 6 a mean of 2: the shape hangs at (0, 1, 2).
  for (const vertex of vertices) mean.addScaledVector(1 / vertices.length, vertex, mean);
  for (const vertex of vertices) vertex.vsub(mean, vertex);
  const shape = new HullShape({ vertices, faces: hull.faces.map((face) => [...face]) });
  // The shift was measured in the hull's own frame, so it must turn with the hull before the
  // offset is added.
  if (quaternion) quat(quaternion).vmult(mean, mean);
  return hang(body, shape, mean.vadd(vec(offset)), quaternion);
}

/**
 * A static body has no use for mass properties, and cannon-es works them out from all shapes again at every one that
 * is added: half a second for a village.
 */
function hang<T extends Shape>(body: Body, shape: T, offset: Vec3, quaternion?: Rotation): T {
  const orientation = quaternion ? quat(quaternion) : new Quaternion();
  if (body.type !== Body.STATIC) {
    body.addShape(shape, offset, orientation);
    return shape;
  }
  // The three lists run in parallel: one index means the same shape in each.
  body.shapes.push(shape);
  body.shapeOffsets.push(offset);
  body.shapeOrientations.push(orientation);
  body.boundingRadius = Math.max(body.boundingRadius, offset.length() + shape.boundingSphereRadius);
  body.aabbNeedsUpdate = true;
  shape.body = body;
  return shape;
}

/**
 * A shape that the body doesn't carry, or no longer carries, changes nothing.
 */
export function removeBlock({ world }: PhysicsHost, body: Body, shape: Shape): void {
  const index = body.shapes.indexOf(shape);
  if (index < 0) return;
  // Measured while the shape still has its place in the lists.
  const gone = boundsOf(body, index);
  if (body.type === Body.STATIC) {
    const reach = (body.shapeOffsets[index]?.length() ?? 0) + shape.boundingSphereRadius;
    body.shapes.splice(index, 1);
    body.shapeOffsets.splice(index, 1);
    body.shapeOrientations.splice(index, 1);
    shape.body = null;
    // Only the farthest shape holds the radius open; a collapse takes off a hundred others.
    if (reach >= body.boundingRadius) body.updateBoundingRadius();
    body.aabbNeedsUpdate = true;
  } else {
    body.removeShape(shape);
  }
  // Only after the removal, and with the box of this one shape: the rest of a house needn't wake
  // its neighbours.
  wakeAround(world, gone);
}

function boundsOf(body: Body, index: number): AABB {
  const bounds = new AABB();
  const centre = body.pointToWorldFrame(body.shapeOffsets[index]!);
  // The shape's own turn applies first, then the body's.
  const turn = body.quaternion.mult(body.shapeOrientations[index]!);
  body.shapes[index]?.calculateWorldAABB(centre, turn, bounds.lowerBound, bounds.upperBound);
  return bounds;
}

/**
 * Corner numbers run counterclockwise seen from outside, since cannon-es takes the outward normal
 * from that order: floor, slope, the sides at -x and +x, back.
 */
const RAMP_FACES = [
  [0, 1, 3, 2],
  [0, 4, 5, 1],
  [0, 2, 4],
  [1, 5, 3],
  [2, 3, 5, 4],
];

/** A static wedge that rises along its +z. */
export function ramp(
  host: PhysicsHost,
  position: Point3,
  yaw: number | Rotation = 0,
  { width = 6, length = 12, height = 3 } = {},
): { body: Body; vertices: readonly Vec3[]; faces: readonly number[][] } {
  const side = width / 2;
  const end = length / 2;
  const vertices = [
    new Vec3(-side, 0, -end),
    new Vec3(side, 0, -end),
    new Vec3(-side, 0, end),
    new Vec3(side, 0, end),
    new Vec3(-side, height, end),
    new Vec3(side, height, end),
  ];
  const body = compound(host, position, standingAt(host, position, yaw));
  body.blastTransmission = 0.12;
  const hull: ConvexData = { vertices: vertices.map(({ x, y, z }) => [x, y, z] as const), faces: RAMP_FACES };
  convex(body, { x: 1, y: 1, z: 1 }, { x: 0, y: 0, z: 0 }, undefined, hull);
  // These corners are in the body's frame, from the middle of the base; the shift to the mean
  // touched only the hull's copies.
  return { body, vertices, faces: RAMP_FACES };
}
