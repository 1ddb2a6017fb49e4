import type { Object3D } from 'three';
import type { Point3 } from '../../../../math/vectors';

export interface FractureOptions {
  /** The id of what breaks. */
  owner?: string;
  /** The pieces fly away from it; the object's middle where absent. */
  origin?: Readonly<Point3> | null;
  /** Of the blow; twice this is added to every piece's velocity. */
  direction?: Readonly<Point3> | null;
  maxPieces?: number;
  /** The object leaves in one piece. */
  whole?: boolean;
  /** Its clear pieces are skins round other things, which their boxes would hurl away: they get no bodies. */
  hollow?: boolean;
  /** For every piece, in place of its own: m/s, rad/s and kg. */
  velocity?: Readonly<Point3> | null;
  spin?: Readonly<Point3> | null;
  mass?: number | null;
  /** The owner stays the target, and answers for the piece. */
  externalTarget?: boolean;
  /** Only this instance of an instanced mesh. */
  instanceIndex?: number | null;
}

/** What a fracture gave, as plain data. */
export interface FractureRecord {
  readonly count: number;
  /** Pieces with a body. */
  readonly physical: number;
  readonly owner: string;
  readonly native: true;
  readonly sourceTriangles: number;
}

/** Breaks an object into pieces and hides it. */
export type Fracture = (object: Object3D, options?: FractureOptions) => FractureRecord;
