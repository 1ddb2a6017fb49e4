import type { Body, ConvexPolyhedron, Heightfield, Material, Shape } from 'cannon-es';
import type { Point3, Rotation } from '../../../math/vectors';
import type { FragmentMarks } from '../../contracts/fragment-marks';
import type { BlastTarget, ExposureMap } from '../../contracts/game-entity';
import type { BeamRig, BodyKit, ConvexData, HingeLink, Posable, Posed } from '../../contracts/physics-host';
import type { TankPhysics } from '../../contracts/tank-physics';
import { beamRig } from '../../physics/bodies/beam-rig';
import { blast, impulse, remove, sync, temporaryHinge } from '../../physics/bodies/body-forces';
import { addGameMaterials } from '../../physics/bodies/game-materials';
import { GroundHeightfield } from '../../physics/bodies/ground-heightfield';
import { HingeLinks } from '../../physics/bodies/hinge-links';
import { cylinder, fragmentBody } from '../../physics/bodies/loose-bodies';
import { PhysicsRegions } from '../../physics/bodies/physics-regions';
import { block, compound, convex, kinematicBox, ramp, removeBlock } from '../../physics/bodies/standing-bodies';
import { StepForces } from '../../physics/bodies/step-forces';
import { PhysicsWorld } from '../../physics/physics-world';
import { blastExposure, blastExposures } from '../../physics/queries/blast-exposure';
import { cameraFraction, cameraPointClear } from '../../physics/queries/camera-obstacles';
import { DrivableWorld } from './drivable-world';

/** Steps per second while a steel round flies: it would pass through walls at 60. */
const KINETIC_RATE = 90;
/** Of every pair of materials without figures of its own. */
const USUAL_CONTACT = { friction: 0.6, restitution: 0.13, contactEquationStiffness: 1e7 };
/** How far from a crater the bodies wake, m. */
const WAKE_MARGIN = 12;

/** The physics of a map whose ground is a height grid: its world, its ground and everything put on it. */
export class TerrainPhysics extends DrivableWorld implements BodyKit, TankPhysics {
  readonly regions = new PhysicsRegions(this.world);
  readonly links = new HingeLinks(this.world);
  /** Steel rounds in flight: while there are any, the step is split. */
  readonly kinetics = new Set<Body>();
  readonly boulders = new Set<Body>();
  pointActors?: Set<Body>;
  readonly stoneMaterial: Material;
  readonly masonryMaterial: Material;
  readonly ground: Body;
  readonly groundShape: Heightfield;
  private readonly field: GroundHeightfield;
  private readonly forces = new StepForces();

  constructor(
    heights: ArrayLike<number>,
    readonly segments: number,
    readonly half: number,
    readonly cell: number,
    readonly depthSegments = segments,
    readonly halfZ = half,
  ) {
    super(new PhysicsWorld());
    Object.assign(this.world.defaultContactMaterial, USUAL_CONTACT);
    const { stone, masonry } = addGameMaterials(this.world);
    this.stoneMaterial = stone;
    this.masonryMaterial = masonry;
    this.field = new GroundHeightfield(heights, this, this.world.defaultMaterial);
    this.ground = this.field.body;
    this.groundShape = this.field.shape;
    this.world.addBody(this.ground);
  }

  /** The heights of grid columns x0–x1 and rows z0–z1 changed; whatever lies there may have to fall. */
  terrainChanged(heights: ArrayLike<number>, x0: number, x1: number, z0: number, z1: number): void {
    this.field.rewrite(heights, x0, x1, z0, z1);
    const { cell, half, halfZ } = this;
    for (const body of this.world.bodies) {
      const { x, z } = body.position;
      if (body.mass <= 0) continue;
      if (x < x0 * cell - half - WAKE_MARGIN || x > x1 * cell - half + WAKE_MARGIN) continue;
      if (z < z0 * cell - halfZ - WAKE_MARGIN || z > z1 * cell - halfZ + WAKE_MARGIN) continue;
      body.wakeUp();
    }
  }

  step(dt: number): void {
    this.stepRecoveryCharge(dt);
    this.links.update(dt);
    const parts = this.kinetics.size > 0 ? Math.ceil(dt * KINETIC_RATE) : 1;
    if (parts > 1) this.forces.note(this.world);
    for (let part = 0; part < parts; part++) {
      if (part > 0) this.forces.repeat();
      this.world.step(dt / parts);
    }
  }

  compound(position: Point3, quaternion: Rotation): Body {
    return compound(this, position, quaternion);
  }

  kinematicBox(position: Point3, size: Point3): Body {
    return kinematicBox(this, position, size);
  }

  block(body: Body, size: Point3, offset: Point3, quaternion?: Rotation): Shape {
    return block(body, size, offset, quaternion);
  }

  convex(
    body: Body,
    scale: Point3,
    offset: Point3,
    quaternion: Rotation | undefined,
    hull: ConvexData,
  ): ConvexPolyhedron {
    return convex(body, scale, offset, quaternion, hull);
  }

  removeBlock(body: Body, shape: Shape): void {
    removeBlock(this, body, shape);
  }

  body(
    mesh: Posed & { userData: FragmentMarks },
    size: Point3,
    velocity?: Point3,
    angularVelocity?: Point3,
    density?: number,
  ): Body {
    return fragmentBody(this, mesh, size, velocity, angularVelocity, density);
  }

  cylinder(mesh: Posed, radius: number, height: number, density?: number): Body {
    return cylinder(this, mesh, radius, height, density);
  }

  ramp(position: Point3, yaw?: number | Rotation, size?: Parameters<typeof ramp>[3]): ReturnType<typeof ramp> {
    return ramp(this, position, yaw, size);
  }

  beamRig(position: Point3, yaw?: number | Rotation): BeamRig {
    return beamRig(this, position, yaw);
  }

  impulse(body: Body, point: Point3, push: Point3): void {
    impulse(body, point, push);
  }

  blast(body: Body, centre: Point3, radius: number, strength: number, scale?: number): void {
    blast(this, body, centre, radius, strength, scale);
  }

  temporaryHinge(body: Body, axis: readonly [Point3, Point3]): HingeLink | undefined {
    return temporaryHinge(this, body, axis);
  }

  sync(object: Posable, body: Body): void {
    sync(object, body);
  }

  remove(body: Body | undefined): void {
    remove(this, body);
  }

  blastExposure(from: Point3, to: Point3, options?: Parameters<typeof blastExposure>[3]): number {
    return blastExposure(this, from, to, options);
  }

  blastExposures(centre: Point3, targets: readonly BlastTarget[]): ExposureMap {
    return blastExposures(this, centre, targets);
  }

  cameraFraction(from: Point3, to: Point3, margin?: number): number {
    return cameraFraction(this, from, to, margin);
  }

  cameraPointClear(point: Point3, margin?: number): boolean {
    return cameraPointClear(this, point, margin);
  }
}
