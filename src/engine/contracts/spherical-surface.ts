import type { Quaternion, Vector3 } from 'three';
import type { Point3 } from '../../math/vectors';

/** Three unit vectors at right angles at a place of a sphere. `right` = up × forward, which is the driver's left. */
export interface SurfaceFrame {
  up: Vector3;
  forward: Vector3;
  right: Vector3;
  /** Its x, y and z axes are right, up and forward. */
  quaternion: Quaternion;
}

/** Water at a place of a spherical world. */
export interface SphericalWater {
  /** Up, as the water sees it. */
  readonly normal: Vector3;
  /** Metres above the water's surface, negative below. */
  readonly signedDistance: number;
  /** False on dry ground. */
  readonly liquid: boolean;
  /** From the surface to the bed, m. */
  readonly depth: number;
  /** m/s, where the water moves. */
  readonly velocity?: Point3;
}

/** The ground of a spherical world, for everything that stands, lies or burns on it. Flat worlds have none. */
export interface SphericalSurface {
  readonly radius: number;
  readonly center: Point3;
  /** Away from the centre. */
  upAt(point: Point3, out?: Vector3): Vector3;
  /** The place so many metres above the ground in a direction from the centre. */
  surfacePoint(direction: Point3, height?: number, out?: Vector3): Vector3;
  /** Of the slope under a point; a vector no longer than 2 is taken for a direction from the centre. */
  normalAt(point: Point3, out?: Vector3): Vector3;
  /** Metres above the ground, less the margin. */
  signedDistance(point: Point3, margin?: number): number;
  /** How something stands on the slope under a point. */
  frameAt(point: Point3, forward?: Vector3): SurfaceFrame;
  /** Nothing where there is no water. */
  waterAt?(point: Point3): SphericalWater | undefined;
  /** From the water's surface to its bed, m: far cheaper than the whole reading. */
  waterDepthAt?(point: Point3): number;
}
