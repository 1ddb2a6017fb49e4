import { AABB, type Body, type ConvexPolyhedron, Heightfield, Quaternion, Vec3 } from 'cannon-es';
import { clamp } from '../../../math/scalars';
import { freshBounds } from '../../physics/bodies/fresh-bounds';
import { type FieldPoint, isBehindField, sampleField } from '../../physics/collision/field-surface';
import type { RecoveryHost, RecoverySurface } from './recovery-host';

const CLEARANCE = 0.04; // m
/** Boxes that overlap by less only touch, m. */
const TOUCH = 0.02;
/** Height of the chassis' centre over the ground where the ground gives no answer, m. */
const RIDE_HEIGHT = 1.8;
/** Water or mud deeper than this carries the recovery, m. */
const WADING = 0.25;
const SLOPE_STEP = 0.6; // m

const corner = new Vec3();
const offset = new Vec3();
const turn = new Quaternion();
const shapeBox = new AABB();
const under: FieldPoint = { z: 0, nx: 0, ny: 0, nz: 1 };
const flat: RecoverySurface = { up: new Vec3(0, 1, 0), normal: new Vec3(), gap: 0 };

export function recoveryGroundHeight(
  { tank, ground, groundShape, recoveryHeight }: RecoveryHost,
  x: number,
  z: number,
): number {
  let height = Number.NaN;
  if (recoveryHeight) height = recoveryHeight(x, z);
  else if (ground && groundShape) {
    // The field lies on its back: its y runs against z.
    const width = (groundShape.data.length - 1) * groundShape.elementSize;
    const depth = (groundShape.data[0]!.length - 1) * groundShape.elementSize;
    const across = clamp(x - ground.position.x, 0, width);
    const along = clamp(ground.position.z - z, 0, depth);
    height = groundShape.getHeightAt(across, along, true) + ground.position.y;
  }
  return Number.isFinite(height) ? height : (tank?.position.y ?? 0) - RIDE_HEIGHT;
}

/** The ground under the chassis; deep water and mud carry it like a level floor. The record is reused. */
export function recoverySurface(host: RecoveryHost): RecoverySurface {
  if (host.recoveryAdapter) return host.recoveryAdapter.surface();
  const { x, y, z } = (host.tank as Body).position;
  const height = recoveryGroundHeight(host, x, z);
  const depth = host.recovery.soil.depth ?? 0;
  if (depth > WADING) {
    flat.normal.set(0, 1, 0);
    flat.gap = y - height - depth;
    return flat;
  }
  const rise = (dx: number, dz: number): number =>
    clamp(
      (recoveryGroundHeight(host, x + dx, z + dz) - recoveryGroundHeight(host, x - dx, z - dz)) / (2 * SLOPE_STEP),
      -30,
      30,
    );
  flat.normal.set(-rise(SLOPE_STEP, 0), 1, -rise(0, SLOPE_STEP));
  flat.normal.normalize();
  flat.gap = (y - height) * flat.normal.y;
  return flat;
}

/** Whether the tank may be solid again: its hull is clear, and so is whatever else its world collides. */
export function tankClear(host: RecoveryHost): boolean {
  return (host.recoveryAdapter?.extraHullClear?.() ?? true) && hullClear(host);
}

/** Whether the hull overlaps neither the ground nor anything solid. */
export function hullClear(host: RecoveryHost): boolean {
  const { tank, world, ground, recoveryAdapter } = host;
  if (!tank) return true;
  tank.aabbNeedsUpdate = true;
  const hull = freshBounds(tank);
  for (const vertex of (tank.shapes[0] as ConvexPolyhedron).vertices) {
    tank.pointToWorldFrame(vertex, corner);
    const isClear = recoveryAdapter
      ? recoveryAdapter.terrainClear(corner)
      : corner.y >= recoveryGroundHeight(host, corner.x, corner.z) + CLEARANCE;
    if (!isClear) return false;
  }
  for (const body of world.bodies) {
    if (body === tank || body === ground || !body.collisionResponse || recoveryAdapter?.isTerrainBody(body)) continue;
    if ((body.collisionFilterGroup & tank.collisionFilterMask) === 0) continue;
    if ((tank.collisionFilterGroup & body.collisionFilterMask) === 0) continue;
    if (overlap(freshBounds(body), hull) && shapesOverlap(body, tank, hull)) return false;
  }
  return true;
}

function shapesOverlap(body: Body, tank: Body, hull: AABB): boolean {
  return body.shapes.some((shape, index) => {
    if (!shape.collisionResponse) return false;
    body.pointToWorldFrame(body.shapeOffsets[index]!, offset);
    body.quaternion.mult(body.shapeOrientations[index]!, turn);
    if (shape instanceof Heightfield) return hasCornerIn(tank, shape, offset, turn.conjugate(turn));
    shape.calculateWorldAABB(offset, turn, shapeBox.lowerBound, shapeBox.upperBound);
    return overlap(shapeBox, hull);
  });
}

/** The box of a sloping sheet of rock holds whoever drives on it, so the sheet is judged by its surface. */
function hasCornerIn(tank: Body, field: Heightfield, origin: Vec3, toField: Quaternion): boolean {
  return (tank.shapes[0] as ConvexPolyhedron).vertices.some((vertex) => {
    tank.pointToWorldFrame(vertex, corner).vsub(origin, corner);
    toField.vmult(corner, corner);
    if (!sampleField(field, corner.x, corner.y, under)) return false;
    const depth = (under.z - corner.z) * under.nz;
    return depth > -CLEARANCE && !isBehindField(field, depth);
  });
}

function overlap(a: AABB, b: AABB): boolean {
  return (
    a.upperBound.x - b.lowerBound.x > TOUCH &&
    b.upperBound.x - a.lowerBound.x > TOUCH &&
    a.upperBound.y - b.lowerBound.y > TOUCH &&
    b.upperBound.y - a.lowerBound.y > TOUCH &&
    a.upperBound.z - b.lowerBound.z > TOUCH &&
    b.upperBound.z - a.lowerBound.z > TOUCH
  );
}
