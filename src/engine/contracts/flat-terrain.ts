import type { Point3, PointXZ } from '../../math/vectors';
import type { GroundQueries, HeightAt } from './ground-queries';

/** A rectangle of grid points, both ends included: first and last column, first and last row. */
export type GridRange = [i0: number, i1: number, j0: number, j1: number];

/** Answers a grid point's new height, or undefined to leave the point alone. */
export type ShapeGround = (x: number, z: number, height: number, baseline: number) => number | undefined;

/** A grid of square cells round the origin, in rows of constant z. */
export interface GroundGrid {
  /** Half the width (x) and half the depth (z), m. */
  readonly half: number;
  readonly halfZ: number;
  /** Cells along x and along z. */
  readonly segments: number;
  readonly depthSegments: number;
  /** m */
  readonly cell: number;
}

export interface HeightGrid extends GroundGrid {
  readonly heights: Float32Array;
  /** The ground as it was generated and graded, before any crater. */
  readonly baselineHeights: Float32Array;
}

/** The height grid of the flat map, with cells of 5 m; the one owner of its heights. */
export interface FlatTerrain extends GroundQueries, HeightGrid {
  readonly groundKinds: Uint8Array;
  /** Grip and drag of each face. */
  readonly groundProperties: Float32Array;
  readonly roadFaces: Set<number>;
  railHeight(z: number): number;
  riverZ(x: number): number;
  /** Tells mesh, physics and tiles that the grid points of this rectangle moved (both ends included). */
  refresh(i0: number, i1: number, j0: number, j1: number): void;
  /** Moves the grid points of the square round a place, with their baseline unless told otherwise. Refresh afterwards. */
  reshape(x: number, z: number, reach: number, shape: ShapeGround, movesBaseline?: boolean): GridRange;
  /** Tells the entities within the disc that their ground moved. Craters do it themselves, reshaping doesn't. */
  unsettle(x: number, z: number, radius: number): void;
  deformCrater(x: number, z: number, radius: number, depth: number): void;
}

/** A disc that later placements avoid. */
export interface Reservation {
  x: number;
  z: number;
  r: number;
  /** The start's own disc: no obstacle for placing the tank. */
  spawn?: boolean;
}

export interface Placement {
  readonly reservations: readonly Reservation[];
  isFreeSpot(x: number, z: number, r: number): boolean;
  reserve(disc: Reservation): void;
}

/** What the searches for places ask of the flat map. */
export interface MapSurvey {
  /** Half the map's width (x) and half its depth (z), m. */
  half: number;
  halfZ: number;
  height: HeightAt;
  normal(x: number, z: number): Readonly<Point3>;
  railDistance(x: number, z: number): number;
  free(x: number, z: number, r: number): boolean;
  reserve(x: number, z: number, r: number): void;
}

/** A named place of the map. */
export interface WorldSite {
  id: string;
  name: string;
  hint: string;
  x: number;
  y: number;
  z: number;
  r: number;
  yaw?: number;
  /** A climate's id, on maps with landmarks. */
  climate?: string;
  /** How many trees a grove was planted with. */
  trees?: number;
}

/** A dirt road between two places of the wide map. */
export interface WorldRoad {
  from: PointXZ;
  /** Where it really ends. */
  to: PointXZ;
  points: Point3[];
  /** m */
  length: number;
  /** No way was found: the road has no points. */
  unavailable?: true;
}

export interface Puddle {
  x: number;
  z: number;
  rx: number;
  rz: number;
  level: number;
  kind: 'clay' | 'silt' | 'oil';
}
