import { Vector3 } from 'three';
import type { SphericalSurface } from '../../../src/engine/contracts/spherical-surface';

/** Its top is flat for as far as one sees, m. */
const RADIUS = 1e7;

/** A bare ball, under so many metres of water, whose top lies in the middle of the world. */
export function widePlanet(top: Vector3, waterDepth = 0): SphericalSurface {
  const center = top.clone().multiplyScalar(-RADIUS);
  const upAt = (point: Vector3, out = new Vector3()) => out.copy(point).sub(center).normalize();
  const signedDistance = (point: Vector3, margin = 0) => point.distanceTo(center) - RADIUS - margin;
  const planet = {
    radius: RADIUS,
    center,
    upAt,
    normalAt: upAt,
    signedDistance,
    surfacePoint: (direction: Vector3, height = 0, out = new Vector3()) =>
      out
        .copy(direction)
        .setLength(RADIUS + height)
        .add(center),
    waterDepthAt: () => waterDepth,
    waterAt: (point: Vector3) => ({
      liquid: waterDepth > 0,
      normal: upAt(point),
      depth: waterDepth,
      signedDistance: signedDistance(point) - waterDepth,
    }),
  };
  return planet as Partial<SphericalSurface> as SphericalSurface;
}
