import type { AABB, Body, ConvexPolyhedron, Material, Shape, Vec3, World } from 'cannon-es';
import type { Point3, PointXZ, Rotation } from '../../math/vectors';
// Whoever knows this file also knows the marks that bodies carry.
import type {} from './body-marks';
import type { FragmentMarks } from './fragment-marks';
import type { BlastTarget, ExposureMap } from './game-entity';
import type { SphericalSurface } from './spherical-surface';

/** A convex shape as plain data: vertices as fractions of the piece's size. */
export interface ConvexData {
  vertices: readonly (readonly [number, number, number])[];
  faces: readonly (readonly number[])[];
}

/** What stands at a place: a scene object, or a plain record. */
export interface Posed {
  position: Point3;
  quaternion: Rotation;
}

/** A scene object that can be put where a body is. */
export interface PoseTarget {
  position: { set(x: number, y: number, z: number): unknown };
  quaternion: { set(x: number, y: number, z: number, w: number): unknown };
}

/** A place that static bodies must be present around; the height counts only where the ground is round. */
export type RegionAnchor = PointXZ & { y?: number };

/** Static bodies take part only near what moves. */
export interface BodyRegions {
  radius: number;
  readonly registry: ReadonlySet<Body>;
  /** Only static bodies are kept; returns the body. */
  register(body: Body): Body;
  /** The body stays in the world from now on; its owner manages it. */
  remove(body: Body): void;
  /** Makes sure that the bodies near a point are present. */
  ensure(point: RegionAnchor, radius?: number): void;
  update(anchors?: readonly RegionAnchor[], options?: { radius?: number; force?: boolean }): void;
  enable(anchors: readonly RegionAnchor[], options?: { radius?: number }): void;
}

/** One temporary hinge, while it holds. */
export interface HingeLink {
  /** The swinging body. */
  readonly dynamic: Body;
  readonly anchor: Body;
}

export interface BodyHinges {
  max: number;
  readonly links: readonly HingeLink[];
  /** a and b give the axis in the anchor's frame. */
  hinge(dynamic: Body, anchor: Body, a: Vec3, b: Vec3, alive: () => boolean): HingeLink | undefined;
  dropBody(body: Body): void;
}

export interface BeamRig {
  supports: (Body | undefined)[];
  beam: Body;
  cargo: Body;
  base: number;
  release(index: number): void;
}

/** What the body builders, the streaming and the blast queries need of a world, flat or round. */
export interface PhysicsHost {
  readonly world: World;
  /** The one body that is the ground; spherical worlds have many and answer `isTerrainBody`. */
  readonly ground?: Body;
  readonly regions: BodyRegions;
  readonly links: BodyHinges;
  readonly boulders: Set<Body>;
  readonly kinetics: Set<Body>;
  pointActors?: Set<Body>;
  readonly masonryMaterial: Material;
  /** The player's chassis, once it exists. */
  readonly tank?: Body;
  /** The ground of a spherical world. */
  readonly surface?: SphericalSurface;
  /** What may shield from a blast, where that is more than the bodies of the world. The list may be reused. */
  bodiesWithin?(box: AABB): readonly Body[];
  isTerrainBody?(body: Body): boolean;
  /** The pull at a place, m/s²; absent: straight down. */
  gravityAt?(point: Point3, out: Vec3): Vec3;
}

/** How every other room puts bodies into a world and asks it questions; flat or round makes no difference. */
export interface BodyKit extends PhysicsHost {
  readonly stoneMaterial: Material;

  compound(position: Point3, quaternion: Rotation): Body;
  kinematicBox(position: Point3, size: Point3): Body;
  block(body: Body, size: Point3, offset: Point3, quaternion?: Rotation): Shape;
  convex(
    body: Body,
    scale: Point3,
    offset: Point3,
    quaternion: Rotation | undefined,
    hull: ConvexData,
  ): ConvexPolyhedron;
  removeBlock(body: Body, shape: Shape): void;
  /** Reads the fragment marks of the mesh. */
  body(
    mesh: Posed & { userData: FragmentMarks },
    size: Point3,
    velocity?: Point3,
    angularVelocity?: Point3,
    density?: number,
  ): Body;
  cylinder(mesh: Posed, radius: number, height: number, density?: number): Body;
  ramp(
    position: Point3,
    yaw?: number | Rotation,
    size?: { width?: number; length?: number; height?: number },
  ): { body: Body; vertices: readonly Vec3[]; faces: readonly number[][] };
  beamRig(position: Point3, yaw?: number | Rotation): BeamRig;

  impulse(body: Body, point: Point3, impulse: Point3): void;
  blast(body: Body, centre: Point3, radius: number, impulse: number, scale?: number): void;
  temporaryHinge(body: Body, axis: readonly [Point3, Point3]): HingeLink | undefined;
  sync(object: PoseTarget, body: Body): void;
  remove(body: Body | undefined): void;

  blastExposure(from: Point3, to: Point3, options?: { body?: Body; shape?: Shape; extent?: number }): number;
  blastExposures(centre: Point3, targets: readonly BlastTarget[]): ExposureMap;
}
