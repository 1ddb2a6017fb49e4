/** Whom the devourer goes for, how it draws them in, and whether its walls can close. */

import { type Body, Box, Vec3 } from 'cannon-es';
import { Vector3 } from 'three';
import type { SphericalSurface } from '../../../../engine/contracts/spherical-surface';
import { boxCorners } from '../../../../engine/library';
import { levelled } from '../../../../math/attitude';
import { smoothBetween } from '../../../../math/scalars';
import { areCloserThan, copyPoint, type Point3 } from '../../../../math/vectors';
import type { PulledKind } from '../../../planet-trajectory';
import { isInSafeZone } from '../../surface/safe-zone';
import { DEVOURER_TIMES, TRAP } from './devourer-figures';
import type { WallPanel } from './devourer-part';
import type { GroundSite } from './ground-site';

/** m from its home. */
const TRIGGER_RADIUS = 70;
/** A tank so high above the ground is out of its reach, m. */
const AIRBORNE = 8;
/** The whole tank must stand this far inside the ring, m. */
const RING_MARGIN = 6;
const USUAL_HULL = { x: 2, y: 1, z: 3.5 };
/** The strength in m/s², all else in m. */
const PULL = {
  tank: { strength: 0.8, ceiling: AIRBORNE },
  debris: { strength: 4.5, ceiling: 22 },
  deepest: -0.8,
  reach: { least: 0.1, full: 35, none: 52 },
};

const up = new Vector3();

export function isPrey(terrain: SphericalSurface, home: GroundSite, hull: Readonly<Point3>): boolean {
  if (!areCloserThan(hull, home.position, TRIGGER_RADIUS)) return false;
  return !isInSafeZone(terrain, hull) && terrain.signedDistance(hull) < AIRBORNE;
}

/** m/s² towards the centre, so many seconds into the closing; shells feel nothing. */
export function closingPull(
  terrain: SphericalSurface,
  centre: GroundSite,
  position: Readonly<Point3>,
  seconds: number,
  kind: PulledKind,
  out: Vector3,
): Vector3 {
  const share = seconds / DEVOURER_TIMES.closing;
  if (kind === 'projectile' || !(share >= 0 && share <= 1)) return out.set(0, 0, 0);
  const { reach } = PULL;
  const distance = levelled(out.subVectors(centre.position, position), terrain.upAt(position, up)).length();
  if (distance < reach.least || distance > reach.none || up.dot(centre.normal) < 0) return out.set(0, 0, 0);
  const height = terrain.signedDistance(position);
  if (height < PULL.deepest || height > PULL[kind].ceiling) return out.set(0, 0, 0);
  const nearness = 1 - smoothBetween(reach.full, reach.none, distance);
  return out.setLength(PULL[kind].strength * nearness * Math.sin(Math.PI * share));
}

/** The walls close only where none of them would stand in the tank. */
export function captureFits(
  terrain: SphericalSurface,
  centre: GroundSite,
  panels: readonly WallPanel[],
  tank: Body,
): boolean {
  const half = copyPoint(tank.shapes.find((shape) => shape instanceof Box)?.halfExtents ?? USUAL_HULL, new Vec3());
  const corners = boxCorners(half).map((corner) => tank.pointToWorldFrame(corner));
  return (
    corners.every((corner) => centre.levelDistance(corner) <= TRAP.radius - RING_MARGIN) &&
    panels.every((panel) => panel.distanceTo(tank.position) >= half.length()) &&
    terrain.signedDistance(tank.position) < AIRBORNE
  );
}
