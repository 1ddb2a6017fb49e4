import type { Point3 } from '../../../math/vectors';
import type { PlanetGround } from '../ground/planet-ground';
import type { TrackSole } from './track-soles';

/** Mass in kg and top speed in m/s; the others are factors. */
export interface PlanetTankSpec extends Partial<TrackSole> {
  mass: number;
  speed: number;
  width: number;
  length: number;
  turn: number;
}

export interface TankStart {
  /** From the centre towards where the tank starts. */
  normal?: Readonly<Point3>;
  forward?: Readonly<Point3>;
  spec?: Partial<PlanetTankSpec>;
}

export interface PlanetPhysicsOptions extends TankStart {
  terrain: PlanetGround;
  /** The terrain's, unless given. */
  radius?: number;
  center?: Readonly<Point3>;
  /** At the base radius, m/s². */
  surfaceGravity?: number;
  /** s */
  fixedDt?: number;
  /** False: no tank until `createTank`. */
  tank?: boolean;
  /** Spacings of the collision patches, m: ordinary, coarsest, and near the tank. */
  terrainStep?: number;
  terrainMaxStep?: number;
  vehicleTerrainStep?: number;
}
