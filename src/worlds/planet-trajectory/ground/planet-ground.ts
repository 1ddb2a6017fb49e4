import type { Vector3 } from 'three';
import type { SphericalSurface } from '../../../engine/contracts/spherical-surface';
import type { Point3 } from '../../../math/vectors';
import type { ColliderPolicy } from '../geography/settings';
import type { PatchSize, TerrainPatch } from './terrain-patch';

/** Where a moving sphere first touches the ground. */
export interface GroundContact {
  /** 0..1 along the segment. */
  fraction: number;
  /** Of the sphere's middle. */
  point: Vector3;
  normal: Vector3;
  /** Of the ground there, over the base radius, m. */
  height: number;
}

/** What physics, rounds and cameras need of a sphere's ground, beyond what the engine does. */
export interface PlanetGround extends SphericalSurface {
  readonly compact: boolean;
  readonly colliderPolicy: ColliderPolicy | null;
  /** Metres above the base radius, in a direction of any length from the centre. */
  h(direction: Readonly<Point3>): number;
  segmentContact(a: Readonly<Point3>, b: Readonly<Point3>, clearance?: number): GroundContact | null;
  samplePatch(direction: Readonly<Point3>, size?: PatchSize): TerrainPatch;
}
