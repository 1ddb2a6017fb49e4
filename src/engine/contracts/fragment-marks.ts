import type { Triple } from '../../math/vectors';
import type { ConvexData } from './physics-host';

/** One shape of a fragment that is made of several, in the fragment's frame. */
interface CompoundPiece {
  size: Triple;
  position: Triple;
  quaternion: [number, number, number, number];
  /** Absent: a box. */
  convex?: ConvexData;
}

/** What the builder of a mesh leaves in its user data for the day that it breaks off. */
export interface FragmentMarks {
  /** Drawn only: never a hit surface, a body or a fragment. */
  visualOnly?: boolean;
  /** kg; replaces volume × density. */
  debrisMass?: number;
  /** kg/m³ of the unit box; 70 when absent. */
  debrisDensity?: number;
  /** "structural" forces a body, "cosmetic" forbids one. */
  fragmentRole?: 'structural' | 'rubble' | 'cosmetic';
  compoundDebris?: CompoundPiece[];
  /** The body is one sphere of this radius, m. */
  sphereRadius?: number;
  /** How it leaves when nothing holds it any more, in its own frame: m/s and rad/s. */
  rollOff?: { velocity: Triple; spin: Triple };
  convex?: ConvexData;
  /** The box keeps its exact size, however thin. */
  exactBox?: boolean;
  looseMasonry?: boolean;
  /** Names the actor that the piece came from. */
  actorFragment?: string;
  fragmentOwnedMaterials?: boolean;
  replayRole?: string;
}
