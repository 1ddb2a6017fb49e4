import type { Vector3 } from 'three';
import type { Point3 } from '../../math/vectors';

/** Liquid water at a place. The frame reuses the record: read it before asking again. */
export interface LocalWater {
  /** Metres above the water's surface, negative below. */
  readonly signedDistance: number;
  /** From the surface to the bed, m. */
  readonly depth: number;
  /** Up, as the water sees it. */
  readonly normal: Readonly<Vector3>;
  /** m/s */
  readonly velocity: Readonly<Vector3>;
}

/**
 * Where up, the ground and the water are, on a plane or on a sphere. Every point is in world axes, and `out` may be the
 * point itself.
 */
export interface GroundFrame {
  /** A unit vector. */
  up(point: Point3, out: Vector3): Vector3;
  /** m/s² */
  gravity(point: Point3, out: Vector3): Vector3;
  /** Metres above the ground, negative below. Under water the ground is the bed. */
  altitude(point: Point3): number;
  /** The place so many metres above the ground, straight under or over the point. */
  groundPoint(point: Point3, height: number, out: Vector3): Vector3;
  /** The ground's unit normal under the point. */
  normal(point: Point3, out: Vector3): Vector3;
  /** Nothing over dry ground. */
  water(point: Point3): LocalWater | undefined;
  /** Metres along the ground, whatever the two heights are. */
  distance(a: Point3, b: Point3): number;
  /** Moves the point along a level unit heading at its own height, and keeps the heading level at the new place. */
  advance(point: Vector3, heading: Vector3, metres: number): void;
}
