import { type Object3D, Quaternion, Vector3 } from 'three';
import { GRAVITY } from '../../../math/ballistics';
import { groundNormal } from '../../../math/ground-normal';
import type { Point3 } from '../../../math/vectors';
import type { DebrisItem } from '../../contracts/debris';
import type { SphericalSurface } from '../../contracts/spherical-surface';
import { tipOver } from './tipping';

/** Height under a piece; the third number is the piece's own height, for worlds with overhangs. */
export type GroundBelow = (x: number, z: number, y: number) => number;

const AIR_DRAG = 0.25; // per second
const BOUNCE_SPEED = 0.8; // m/s: slower pieces stay where they land
const BOUNCE = 0.16;
const SMALLEST_EXTENT = 0.03; // m
/** How far round a piece the ground's slope is felt, m. */
const SLOPE_REACH = 0.5;
/** Steeper ground is the edge of a bridge or a wall, on which nothing can lie. */
const STEEPEST = 0.7;
const STILL: Point3 = { x: 0, y: 0, z: 0 };

const axis = new Vector3();
const normal = new Vector3();
const up = new Vector3();
const turn = new Quaternion();

/** How far a fragment's box reaches from its centre along a direction, upwards when there is none; m. */
export function extentAlong(item: DebrisItem, direction?: Point3): number {
  const { quaternion } = item.m;
  if (direction) axis.set(direction.x, direction.y, direction.z);
  else axis.set(0, 1, 0);
  axis.applyQuaternion(turn.copy(quaternion).invert());
  return (Math.abs(axis.x) * item.size.x + Math.abs(axis.y) * item.size.y + Math.abs(axis.z) * item.size.z) / 2;
}

function scaleVelocity(velocity: Point3, factor: number): void {
  velocity.x *= factor;
  velocity.y *= factor;
  velocity.z *= factor;
}

function spin(mesh: Object3D, angular: Point3, dt: number): void {
  const speed = axis.copy(angular).length();
  if (speed <= 1e-5) return;
  axis.set(angular.x / speed, angular.y / speed, angular.z / speed);
  mesh.quaternion.premultiply(turn.setFromAxisAngle(axis, speed * dt));
}

/** It goes no farther; once it has tipped over onto a side it is done. */
function settle(item: DebrisItem, slope: Point3, dt: number): void {
  Object.assign(item.v, STILL);
  Object.assign(item.av, STILL);
  item.settled = tipOver(item, slope, dt);
  item.slp = item.settled;
}

/** One step of a piece without a body over flat ground. */
export function stepOverGround(item: DebrisItem, dt: number, ground: GroundBelow): void {
  if (item.settled) return;
  const { v } = item;
  const { position } = item.m;
  position.x += v.x * dt;
  position.y += v.y * dt - 0.5 * GRAVITY * dt * dt;
  position.z += v.z * dt;
  v.y -= GRAVITY * dt;
  scaleVelocity(v, Math.exp(-AIR_DRAG * dt));
  spin(item.m, item.av, dt);

  const below = ground(position.x, position.z, position.y);
  const floor = below + Math.max(SMALLEST_EXTENT, extentAlong(item));
  if (position.y >= floor) return;
  position.y = floor;
  if (v.y < -BOUNCE_SPEED) {
    v.x *= 0.5;
    v.y *= -BOUNCE;
    v.z *= 0.5;
    scaleVelocity(item.av, 0.35);
    return;
  }
  groundNormal(ground, position, SLOPE_REACH, normal);
  if (normal.y < STEEPEST) normal.set(0, 1, 0);
  settle(item, normal, dt);
  const height = Math.max(SMALLEST_EXTENT, extentAlong(item, normal)) / normal.y;
  // While it tips it has to touch the ground: over a slope it would fall anew in every step.
  position.y = below + (item.settled ? height : Math.min(height, extentAlong(item)));
}

/** The same over a sphere, where every place has its own down. */
export function stepOverSphere(item: DebrisItem, dt: number, surface: SphericalSurface, gravity: Point3): void {
  if (item.settled) return;
  const { v } = item;
  const { position } = item.m;
  const half = 0.5 * dt * dt;
  position.x += v.x * dt + gravity.x * half;
  position.y += v.y * dt + gravity.y * half;
  position.z += v.z * dt + gravity.z * half;
  v.x += gravity.x * dt;
  v.y += gravity.y * dt;
  v.z += gravity.z * dt;
  scaleVelocity(v, Math.exp(-AIR_DRAG * dt));
  spin(item.m, item.av, dt);

  // The slope takes five more looks at the ground, and a piece that is well in the air needs none.
  if (surface.signedDistance(position) > SMALLEST_EXTENT + axis.copy(item.size).length() / 2) return;
  surface.normalAt(position, normal);
  const depth = surface.signedDistance(position, Math.max(SMALLEST_EXTENT, extentAlong(item, normal)));
  if (depth >= 0) return;
  position.addScaledVector(surface.upAt(position, up), -depth);
  const approach = v.x * normal.x + v.y * normal.y + v.z * normal.z;
  if (approach < -BOUNCE_SPEED) {
    // Half of the speed along the ground stays, a little of the fall comes back.
    const outward = -approach * (BOUNCE + 0.5);
    v.x = v.x * 0.5 + normal.x * outward;
    v.y = v.y * 0.5 + normal.y * outward;
    v.z = v.z * 0.5 + normal.z * outward;
    scaleVelocity(item.av, 0.35);
    return;
  }
  settle(item, normal, dt);
  // While it tips it has to touch the ground here, too.
  const room = Math.max(SMALLEST_EXTENT, extentAlong(item, normal));
  position.addScaledVector(up, -surface.signedDistance(position, room));
}
