import type { Body, ConvexPolyhedron, Material, Quaternion, Shape, Vec3, World } from 'cannon-es';
import type { Object3D } from 'three';
import type { Point3, Rotation } from '../../math/vectors';
import type {} from './body-marks';
import type { BlastTarget, ExposureMap } from './game-entity';

/** A convex shape as plain data: vertices as fractions of the piece's size. */
export interface ConvexData {
  vertices: readonly (readonly [number, number, number])[];
  faces: readonly (readonly number[])[];
}

/** Static bodies take part only near what moves. */
export interface BodyRegions {
  /** Every body that is streamed, present or not. */
  readonly registry: ReadonlySet<Body>;
  add(body: Body): void;
  /** The body stays in the world from now on; its owner manages it. */
  remove(body: Body): void;
  /** Makes sure that the bodies near a point are present. */
  ensure(point: Point3, radius: number): void;
  update(dt: number): void;
}

export interface HingeLink {
  /** The swinging body. */
  readonly dynamic: Body;
  readonly anchor: Body;
}

export interface BodyHinges {
  /** Those that hold now. */
  readonly links: readonly HingeLink[];
  max: number;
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

/** How every other room puts bodies into a world and asks it questions; flat or round makes no difference. */
export interface BodyKit {
  readonly world: World;
  readonly ground: Body;
  readonly regions: BodyRegions;
  readonly links: BodyHinges;
  readonly boulders: Set<Body>;
  readonly kinetics: Set<Body>;
  pointActors?: Set<Body>;
  readonly stoneMaterial: Material;
  readonly masonryMaterial: Material;
  /** The player's chassis, once it exists. */
  readonly tank?: Body;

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
  body(mesh: Object3D, size: Point3, velocity?: Point3, angularVelocity?: Point3, density?: number): Body;
  cylinder(mesh: Object3D, radius: number, height: number, density?: number): Body;
  ramp(
    position: Point3,
    yaw?: number | Quaternion,
    size?: { width?: number; length?: number; height?: number },
  ): { body: Body; vertices: readonly Vec3[]; faces: readonly number[][] };
  beamRig(position: Point3, yaw?: number): BeamRig;

  impulse(body: Body, point: Point3, impulse: Point3): void;
  blast(body: Body, centre: Point3, radius: number, impulse: number, scale?: number): void;
  temporaryHinge(body: Body, axis: readonly [Point3, Point3]): HingeLink | undefined;
  sync(object: Object3D, body: Body): void;
  remove(body: Body | undefined): void;
  isTerrainBody?(body: Body): boolean;
  /** Which way things fall at a place; absent: straight down. */
  gravityAt?(point: Point3, out: Vec3): Vec3;

  blastExposure(from: Point3, to: Point3, options?: { body?: Body; shape?: Shape; extent?: number }): number;
  blastExposures(centre: Point3, targets: readonly BlastTarget[]): ExposureMap;
}
