import { Body, Box, type ContactEquation, Material, Vec3, type World } from 'cannon-es';
import { Vector3 } from 'three';
import { CONTACTS_FOUND, MarkedBody } from '../../../engine/library';
import { clamp } from '../../../math/scalars';
import { copyPoint, type Point3 } from '../../../math/vectors';
import { LIGHTWEIGHT_COLLIDER_POLICY } from '../geography/settings';
import type { PlanetGround } from '../ground/planet-ground';
import type { TerrainPatch } from '../ground/terrain-patch';
import { patchError } from './patch-error';
import { PatchShape } from './patch-shape';
import { PlanetBroadphase } from './planet-broadphase';
import { PointContacts } from './point-contacts';
import { markRubbleCorners } from './rubble-corners';

/** Lengths in m. The ground's own policy holds over `half` and `maxIdle`. */
interface ColliderOptions {
  half?: number;
  /** Spacing of ordinary patches, the coarsest that is tried in its place, and the height error allowed for that. */
  step?: number;
  maxStep?: number;
  errorBudget?: number;
  /** Spacing within `precisionRadius` of the player's tank. */
  vehicleStep?: number;
  precisionRadius?: number;
  maxIdle?: number;
}

interface SampledPatch extends TerrainPatch {
  /** The spacing that was asked for, m; `step` is wider where the ground is smooth enough. */
  qualityStep: number;
  adaptiveError: number;
}

export interface ColliderPatch extends SampledPatch {
  readonly id: number;
  /** Static, with one height field that shares `data`. */
  readonly body: Body;
  /** The colliders' `time` when a body last stood on it. */
  lastUsed: number;
  /** A body stands on it now. */
  inUse: boolean;
  /** For a world that edits its ground: the revision that the heights are of. */
  terrainRevision?: number;
}

/** Bodies farther from the base sphere than this need no ground, m. */
const REACH = 180;
/** A body keeps its own radius and `spare` from the edge of its patch, m. */
const MARGIN = { spare: 3, least: 8, most: 18 };
/** Coarse patches whose corners come this near to the tank make way: its wheel rays would find them, m. */
const WHEEL_ROOM = 14;

const offset = new Vector3();
const direction = new Vector3();
const vehicleDirection = new Vector3();

/**
 * Makes a planet's ground solid. Height fields are flat, so patches tangent to the sphere are streamed round the
 * dynamic bodies, one for each; track soles and small things stand on the exact ground with single points.
 */
export class TerrainColliders {
  readonly half: number;
  readonly step: number;
  readonly maxStep: number;
  readonly errorBudget: number;
  readonly vehicleStep: number;
  readonly precisionRadius: number;
  readonly maxIdle: number;
  /** In the order of their making. */
  readonly patches: ColliderPatch[] = [];
  /** Patches made so far, and so the next one's id. */
  created = 0;
  /** s */
  time = 0;
  /** Stands for the exact ground in point contacts; it never pairs with anything. */
  readonly analyticSupportBody: Body;
  /** Small rubble boxes stand on their corners instead of patches, and sleeping bodies keep no patch alive. */
  sourceRubbleContacts = false;
  private readonly material = new Material({ friction: 1, restitution: 0 });
  private readonly points: PointContacts;

  /** The world's broad phase must be a `PlanetBroadphase`. */
  constructor(
    readonly world: World,
    readonly terrain: PlanetGround,
    options: ColliderOptions = {},
  ) {
    const { colliderPolicy: policy } = terrain;
    const usual = LIGHTWEIGHT_COLLIDER_POLICY;
    this.half = policy?.half ?? options.half ?? usual.half;
    this.maxIdle = policy?.maxIdle ?? options.maxIdle ?? usual.maxIdle;
    this.step = options.step ?? 3;
    this.maxStep = options.maxStep ?? this.step;
    this.errorBudget = options.errorBudget ?? 0.024;
    this.vehicleStep = options.vehicleStep ?? 1.5;
    this.precisionRadius = options.precisionRadius ?? 140;

    // Rocks, masonry and derailed cars have their figures for the default material, which is the flat map's ground.
    this.material.pairsAs = world.defaultMaterial;
    const support = new MarkedBody({ material: this.material, collisionFilterGroup: 0, collisionFilterMask: 0 });
    support.name = 'cell-terrain-analytic';
    support.cellTerrainPatchId = -1;
    support.addShape(new Box(new Vec3(0.001, 0.001, 0.001)));
    copyPoint(terrain.center, support.position);
    world.addBody(support);
    this.analyticSupportBody = support;
    this.points = new PointContacts(world, terrain, support);
    world.addEventListener(CONTACTS_FOUND, this.addPointContacts);
  }

  /** This step's contacts of sole points; `bi` is the body that stands. */
  get soleContacts(): readonly ContactEquation[] {
    return this.points.soles;
  }

  get soleContactCount(): number {
    return this.points.soles.length;
  }

  get filteredPairs(): number {
    const { broadphase } = this.world;
    return broadphase instanceof PlanetBroadphase ? broadphase.filteredPairs : 0;
  }

  /** Before a step: gives every dynamic body a patch, and drops the patches that have been idle longest. */
  ensure(bodies: readonly Body[], dt = 0): void {
    this.time += dt;
    const vehicle = bodies.find(isPlayerVehicle);
    const towardsVehicle = vehicle && this.terrain.upAt(vehicle.position, vehicleDirection);
    for (const patch of this.patches) patch.inUse = false;
    for (let index = 0; index < bodies.length; index++) {
      const body = bodies[index]!;
      if (body.mass > 0) this.assign(body, towardsVehicle);
    }
    this.evictOldest();
    if (towardsVehicle) this.evictCoarse(towardsVehicle);
  }

  /** Whether a point lies over a patch, more than `margin` inside its edges. */
  contains({ position, basis, half }: TerrainPatch, point: Readonly<Point3>, margin = MARGIN.least): boolean {
    offset.subVectors(point, position);
    return (
      Math.abs(offset.dot(basis.right) - half) < half - margin &&
      Math.abs(offset.dot(basis.forward) + half) < half - margin &&
      Math.abs(offset.dot(basis.normal)) < REACH
    );
  }

  /** An ordinary patch is sampled at `maxStep` where that stays within the error budget. */
  sample(towards: Readonly<Point3>, step: number): SampledPatch {
    const { terrain, half, maxStep, errorBudget } = this;
    if (step === this.step && maxStep > step) {
      const coarse = terrain.samplePatch(towards, { half, step: maxStep });
      const adaptiveError = patchError(terrain, coarse, this.vehicleStep, errorBudget);
      if (adaptiveError <= errorBudget) return Object.assign(coarse, { qualityStep: step, adaptiveError });
    }
    return Object.assign(terrain.samplePatch(towards, { half, step }), { qualityStep: step, adaptiveError: 0 });
  }

  create(towards: Readonly<Point3>, step = this.step): ColliderPatch {
    const sampled = this.sample(towards, step);
    const id = this.created++;
    const body = new MarkedBody({ material: this.material });
    body.name = `cell-terrain-${id}`;
    body.cellTerrainPatchId = id;
    const { x, y, z, w } = sampled.quaternion;
    body.quaternion.set(x, y, z, w);
    copyPoint(sampled.position, body.position);
    body.addShape(new PatchShape(sampled.data, { elementSize: sampled.step }));
    this.world.addBody(body);
    const patch = Object.assign(sampled, { id, body, lastUsed: this.time, inUse: false });
    this.patches.push(patch);
    return patch;
  }

  state() {
    const { patches, created, step, vehicleStep, precisionRadius, maxStep, half, filteredPairs } = this;
    return {
      type: 'heightfield',
      patches: patches.length,
      created,
      step,
      vehicleStep,
      precisionRadius,
      maxStep,
      adaptivePatches: patches.filter((patch) => patch.step > patch.qualityStep).length,
      maxAdaptiveError: Math.max(0, ...patches.map((patch) => patch.adaptiveError)),
      half,
      hiddenSphere: false,
      filteredPairs,
      soleContacts: this.soleContactCount,
    };
  }

  dispose(): void {
    this.world.removeEventListener(CONTACTS_FOUND, this.addPointContacts);
    while (this.patches.length > 0) this.evict(0);
    this.world.removeBody(this.analyticSupportBody);
  }

  private readonly addPointContacts = (): void => {
    this.points.addSoles(this.patchBodyOf);
    if (this.sourceRubbleContacts) this.points.addRubbleCorners();
  };

  private readonly patchBodyOf = (body: Body): Body | undefined => {
    for (const patch of this.patches) if (patch.id === body.cellTerrainPatch) return patch.body;
    return undefined;
  };

  private assign(body: Body, towardsVehicle: Vector3 | undefined): void {
    const { terrain, sourceRubbleContacts } = this;
    if (sourceRubbleContacts) markRubbleCorners(body);
    if (body.cellTerrainContactOnly) {
      body.cellTerrainPatch = -1;
      return;
    }
    if (sourceRubbleContacts && body.sleepState === Body.SLEEPING && !hasWheels(body)) return;
    // No patch can hold a body that has fallen this deep either: it would be given a new one in every step.
    const altitude = direction.subVectors(body.position, terrain.center).length() - terrain.radius;
    if (!(Math.abs(altitude) < REACH)) return;
    direction.normalize();
    const isNear = towardsVehicle && direction.distanceTo(towardsVehicle) * terrain.radius < this.precisionRadius;
    const step = isNear ? this.vehicleStep : this.step;
    const patch = this.patchUnder(body, step) ?? this.create(direction, step);
    body.cellTerrainPatch = patch.id;
    patch.lastUsed = this.time;
    patch.inUse = true;
  }

  private patchUnder({ position, boundingRadius }: Body, step: number): ColliderPatch | undefined {
    const margin = clamp(boundingRadius + MARGIN.spare, MARGIN.least, MARGIN.most);
    for (const patch of this.patches) {
      if (patch.qualityStep <= step && this.contains(patch, position, margin)) return patch;
    }
    return undefined;
  }

  private evictOldest(): void {
    const { patches } = this;
    for (;;) {
      let idle = 0;
      let oldest = -1;
      for (let index = 0; index < patches.length; index++) {
        const { inUse, lastUsed } = patches[index]!;
        if (inUse) continue;
        idle++;
        if (oldest < 0 || lastUsed <= patches[oldest]!.lastUsed) oldest = index;
      }
      if (idle <= this.maxIdle) return;
      this.evict(oldest);
    }
  }

  private evictCoarse(towardsVehicle: Vector3): void {
    const { patches, vehicleStep } = this;
    const reach = (this.half * Math.SQRT2 + WHEEL_ROOM) / this.terrain.radius;
    for (let index = patches.length - 1; index >= 0; index--) {
      const { inUse, step, normal } = patches[index]!;
      if (!inUse && step > vehicleStep && normal.distanceTo(towardsVehicle) < reach) this.evict(index);
    }
  }

  private evict(index: number): void {
    const patch = this.patches.splice(index, 1)[0]!;
    this.world.removeBody(patch.body);
    patch.dropGeometry();
  }
}

function isPlayerVehicle(body: Body): boolean {
  return body.cellPlayerVehicle === true;
}

/** Wheel rays need a patch even while their body sleeps. */
function hasWheels({ cellPlayerVehicle, gameEntity }: Body): boolean {
  return !!cellPlayerVehicle || (!!gameEntity && (gameEntity.kind === 'traffic' || 't' in gameEntity));
}
