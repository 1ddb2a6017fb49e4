import type { Shape, Vec3 } from 'cannon-es';
import type { Point3, Rotation, Triple } from '../../math/vectors';
import type { GameEntity } from './game-entity';

/** The collider that a body of the cell planet was built from. Its pose, where given, holds over the body's. */
export interface OrganelleMark {
  readonly id: string;
  readonly type: string;
  readonly position?: Point3;
  readonly quaternion?: Rotation;
  /** Of a "sphere" and of a "box", m. */
  readonly radius?: number;
  readonly halfExtents?: Point3 | Triple;
}

/** Marks that whoever makes a body leaves on it for the physics queries, the streaming and the chains. */
export interface BodyMarks {
  gameEntity?: GameEntity;
  /** Where the drawn piece has its own origin, in the frame of the body, which stands at its centre of mass. */
  modelOrigin?: Vec3;
  /** Share 0..1 of a blast that passes through the body's shapes. */
  blastTransmission?: number;
  /** The static body takes part only within this distance of the tank and the rounds, m. */
  regionRadius?: number;
  /** False: never blocks the camera. */
  cameraObstacle?: boolean;
  isDebris?: boolean;
  /** A light animal: a mere point to the physics, pushed by blasts and stopped by walls. */
  isPointActor?: boolean;
  debrisRole?: 'structural' | 'rubble' | 'cosmetic';
  /** Mass that a body without one stands for in collisions, kg. */
  crushMass?: number;
  impactMass?: number;
  impactScale?: number;
  /** The sheet of cave rock that the body is. */
  caveSurface?: { readonly shape: Shape; readonly surfaceKind: string };
  cellOrganelle?: OrganelleMark;
  chainRoot?: number;
  chainDepth?: number;
  chainSource?: string;
}

declare module 'cannon-es' {
  interface Body extends BodyMarks {}
}
