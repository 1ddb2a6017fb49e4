import type { Shape, Vec3 } from 'cannon-es';
import type { Point3, Quadruple, Rotation, Triple } from '../../math/vectors';
import type { GameEntity } from './game-entity';

/** The collider that a body of the cell planet was built from. Its pose, where given, holds over the body's. */
interface OrganelleMark {
  readonly id: string;
  readonly type: string;
  readonly targetId?: string;
  readonly ownerId?: string;
  readonly owner?: string;
  readonly position?: Point3 | Triple;
  readonly quaternion?: Rotation | Quadruple;
  /** Of a "sphere" and of a "box", m. */
  readonly radius?: number;
  readonly halfExtents?: Point3 | Triple;
}

/** Points of one part of a body, in the body's frame. */
export interface SupportCloud {
  readonly center: Readonly<Point3>;
  readonly points: readonly Readonly<Point3>[];
}

/** Marks that only the physics of the spherical worlds reads. */
interface SphereMarks {
  name?: string;
  /** The player's chassis. */
  cellPlayerVehicle?: boolean;
  /** The body is ground: a patch's serial, or −1 for the body that stands for the exact ground. */
  cellTerrainPatchId?: number;
  /** The one patch that a dynamic body may touch; −1 for none. */
  cellTerrainPatch?: number;
  /** Touches the ground only with its sole points or rubble corners, and asks for no patch. */
  cellTerrainContactOnly?: boolean;
  /** Points in the body's frame that stand on the exact ground. */
  cellTerrainSolePoints?: readonly Readonly<Point3>[];
  /** The four lowest points of each count as sole points too. */
  cellTerrainSupportClouds?: readonly SupportCloud[];
  /** The points of the clouds that were chosen in this step. */
  cellTerrainExtraPoints?: Readonly<Point3>[];
  /** Of a small box of rubble, in the body's frame. */
  sourceRubbleCorners?: readonly Readonly<Point3>[];
  /** Collides with nothing but the ground. */
  cellGroundOnlyDebris?: boolean;
  /** The record of a broken-off piece. Pieces meet neither each other nor the fallen cell that is their `owner`. */
  cellNativeDebris?: { readonly id?: string; readonly owner?: string };
  /** Rays pass the body: its owner answers them from its meshes. */
  cellRaycastUsesVisualMesh?: boolean;
  /** The id of the fallen cell that the body is. */
  cellFallingCell?: string;
  /** The carrier that the body is. */
  cellTraffic?: { readonly id: string };
}

/** Marks that whoever makes a body leaves on it for the physics queries, the streaming and the chains. */
export interface BodyMarks extends SphereMarks {
  gameEntity?: GameEntity;
  /** Where the drawn piece has its own origin, in the frame of the body, which stands at its centre of mass. */
  modelOrigin?: Vec3;
  /** Share 0..1 of a blast that passes through the body's shapes. */
  blastTransmission?: number;
  /** Share of the load on its contacts that holds the body back as it rolls. */
  rollingResistance?: number;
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

  interface Material {
    /** It meets other materials with the figures that were given for this one. */
    pairsAs?: Material;
  }
}
