import type { Body } from 'cannon-es';
import type { CollideEvent } from '../../../../engine/library';
import type { Point3, Quadruple, Rotation, Triple } from '../../../../math/vectors';

export type VectorLike = Readonly<Point3> | Triple;
export type RotationLike = Readonly<Rotation> | Quadruple;

/** One solid, in m. */
export type ColliderSolid =
  | { type: 'box'; halfExtents: VectorLike }
  | { type: 'sphere'; radius: number }
  | { type: 'convex'; vertices: readonly VectorLike[]; faces: readonly (readonly number[])[] }
  | { type: 'cylinder'; height: number; radius?: number; radiusTop?: number; radiusBottom?: number; segments?: number };

/** Of a solid in its body's frame. */
interface Placement {
  offset?: VectorLike;
  orientation?: RotationLike;
}

/** In a compound, `position` and `quaternion` are other names for the place in the body's frame. */
export type CompoundPart = ColliderSolid & Placement & { position?: VectorLike; quaternion?: RotationLike };

interface ColliderBody {
  /** Its identity from one sync to the next. */
  id: string;
  ownerId?: string;
  owner?: string;
  /** Who is credited with a ray's contact; the collider itself where absent. */
  targetId?: string;
  /** In the world. A body that is not kinematic follows them only when `revision` changes. */
  position: VectorLike;
  quaternion?: RotationLike;
  /** For its source, which offers only enabled ones. */
  enabled?: boolean;
  /** kg; above 0 the body is dynamic. */
  mass?: number;
  kinematic?: boolean;
  /** A change rebuilds the shapes. */
  revision?: number;
  /** Of a kinematic body; without them they are taken from its change of pose. */
  velocity?: VectorLike;
  angularVelocity?: VectorLike;
  /** Rays pass the body: its owner answers them from its meshes, as a contact source. */
  visualRaycast?: boolean;
  /** Runs inside the physics step, with a reused event: only take notes. */
  onCollide?(event: CollideEvent, body: Body): void;
}

/** Solid scenery as a plain record. The collider bridge keeps one body for each that is on offer. */
export type ColliderDescriptor = ColliderBody &
  ((ColliderSolid & Placement) | { type: 'compound'; shapes: readonly CompoundPart[] });

export interface ColliderSource {
  /** Asked in every step: hand out the same list while nothing has changed. */
  colliders(): readonly ColliderDescriptor[];
}
