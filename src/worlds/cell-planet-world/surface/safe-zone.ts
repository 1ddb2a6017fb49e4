import { Vector3 } from 'three';
import type { SphericalSurface } from '../../../engine/contracts/spherical-surface';
import { UP } from '../../../math/axes';
import type { Point3 } from '../../../math/vectors';
import { arcBetween } from './arcs';

/** m of arc round the north pole. */
const SAFE_ZONE = 55;

const direction = new Vector3();

/** Where the player arrives, nothing hunts him: no macrophage, no raider, not the devourer. */
export function isInSafeZone(terrain: Pick<SphericalSurface, 'radius' | 'upAt'>, point: Readonly<Point3>): boolean {
  return arcBetween(terrain.upAt(point, direction), UP, terrain.radius) < SAFE_ZONE;
}
