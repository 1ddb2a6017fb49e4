import type { Body, Heightfield } from 'cannon-es';
import type { Point3 } from '../../../math/vectors';
import type { TankPhysics } from '../../contracts/tank-physics';
import { GroundHeightfield } from '../../physics/bodies/ground-heightfield';
import { PhysicsRegions } from '../../physics/bodies/physics-regions';
import { StepForces } from '../../physics/bodies/step-forces';
import { withBodyKit } from '../../physics/body-kit';
import { PhysicsWorld } from '../../physics/physics-world';
import { cameraFraction, cameraPointClear } from '../../physics/queries/camera-obstacles';
import { DrivableWorld } from './drivable-world';

/** Steps per second while a steel round flies: it would pass through walls at 60. */
const KINETIC_RATE = 90;
/** Of every pair of materials without figures of its own. */
const USUAL_CONTACT = { friction: 0.6, restitution: 0.13, contactEquationStiffness: 1e7 };
/** How far from a crater the bodies wake, m. */
const WAKE_MARGIN = 12;

/** The physics of a map whose ground is a height grid: its world, its ground and everything put on it. */
export class TerrainPhysics extends withBodyKit(DrivableWorld) implements TankPhysics {
  readonly regions = new PhysicsRegions(this.world);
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

  cameraFraction(from: Point3, to: Point3, margin?: number): number {
    return cameraFraction(this, from, to, margin);
  }

  cameraPointClear(point: Point3, margin?: number): boolean {
    return cameraPointClear(this, point, margin);
  }
}
