import { Body, Quaternion as BodyQuaternion, Sphere, Vec3 } from 'cannon-es';
import { type Mesh, type Quaternion, Vector3 } from 'three';
import type { Point3, Rotation } from '../../../math/vectors';
import { copyPoint, toTriple } from '../../../math/vectors';
import { geometryHull, hullVolume } from '../../../models/kit/geometry-hull';
import type { GameEntity, PartImpact } from '../../contracts/game-entity';
import type { HeightAt } from '../../contracts/ground-queries';
import type { CapturedBody } from '../../contracts/original-world';
import type { BodyKit } from '../../contracts/physics-host';
import type { SphericalSurface } from '../../contracts/spherical-surface';
import { MarkedBody } from '../../physics/bodies/marked-body';

/** A stone that was captured on another map. */
interface BoulderRecord {
  /** With one sphere. */
  body: CapturedBody;
  /** Turns the captured velocities into this world's axes. */
  turn: Quaternion;
  name?: string;
  radius?: number;
  hitR?: number;
}

interface BoulderOptions {
  /** kg/m³ */
  density?: number;
  surface?: SphericalSurface;
  /** It goes on from this, just where its mesh is: nothing is measured or laid on the ground. */
  record?: BoulderRecord;
}

const SLEEP = { sleepSpeedLimit: 0.15, sleepTimeLimit: 1.5 } as const;
const DENSITY = 2200; // kg/m³
const LIGHTEST = 200; // kg
/** Left between stone and ground, m. */
const GAP = 0.025;
const LOST = -120; // m
/** N·s for each point of damage. */
const PUSH = 1100;
/** Soft ground soon stops a stone, but on steeper slopes than this, in metres of fall per metre, it rolls on. */
export const STONE_ROLLING_RESISTANCE = 0.2;

const across = new Vector3();
const along = new Vector3();
const sample = new Vector3();
const up = new Vector3();

/** A free rock: sleeps until something moves it, and rolls downhill from then on. */
export class Boulder implements GameEntity {
  static readonly className: string = 'Boulder';

  readonly physics: BodyKit;
  readonly m: Mesh;
  readonly pos: Vector3;
  alive = true;
  readonly rock = true;
  readonly kind = 'boulder';
  readonly name: string;
  readonly body: Body;
  readonly radius: number;
  readonly hitR: number;

  /** The mesh lies in the scene already; the height samples the ground of a flat world. */
  constructor(
    physics: BodyKit,
    mesh: Mesh,
    height?: HeightAt,
    { density = DENSITY, surface = physics.surface, record }: BoulderOptions = {},
  ) {
    this.physics = physics;
    this.m = mesh;
    this.pos = mesh.position;
    this.name = record?.name ?? 'БУЛЫЖНИК';
    this.body = record ? restoredBody(physics, record) : measuredBody(physics, mesh, density);
    this.radius = record?.radius ?? this.body.boundingRadius;
    this.hitR = record?.hitR ?? this.radius;
    const { x, y, z, w }: Rotation = mesh.quaternion;
    this.body.quaternion.set(x, y, z, w);
    if (!record && surface) restOnSphere(mesh.position, this.radius, surface);
    if (!record && !surface && height) this.layDown(mesh.position.x, mesh.position.z, height);
    else copyPoint(mesh.position, this.body.position);
    this.body.aabbNeedsUpdate = true;
    physics.world.addBody(this.body);
    this.body.gameEntity = this;
    this.body.rollingResistance = STONE_ROLLING_RESISTANCE;
    this.body.blastTransmission = record?.body.blastTransmission ?? 0.08;
    physics.boulders.add(this.body);
    if (!record || record.body.sleepState === Body.SLEEPING) this.body.sleep();
  }

  /** Puts it to rest somewhere on flat ground. */
  layDown(x: number, z: number, height: HeightAt): void {
    this.pos.set(x, restingHeight(x, z, this.radius, height), z);
    copyPoint(this.pos, this.body.position);
    this.body.aabbNeedsUpdate = true;
    // Every change of the ground round it has woken it.
    this.body.sleep();
  }

  hitCheck(point: Vector3): boolean {
    return point.distanceTo(this.pos) < this.radius + 0.04;
  }

  blast(centre: Point3, radius: number, damage: number): void {
    if (damage > 0) this.physics.blast(this.body, centre, radius + this.radius, damage * PUSH);
  }

  /** It is pushed and stays whole. */
  impact(blow: PartImpact): number {
    pushStone(this.physics, this.body, blow, 0.35);
    return 0;
  }

  update(): boolean {
    const { physics, m, body } = this;
    physics.sync(m, body);
    if (!hasLeftMap(physics, body)) return true;
    this.alive = false;
    physics.remove(body);
    m.removeFromParent();
    return false;
  }

  snapshot() {
    const { kind, m, pos, body, radius } = this;
    const { x, y, z, w }: Rotation = m.quaternion;
    return {
      kind,
      position: toTriple(pos),
      rotation: [x, y, z, w],
      velocity: toTriple(body.velocity),
      mass: body.mass,
      sleeping: body.sleepState === Body.SLEEPING,
      radius,
    };
  }
}

/** The mesh is made as round as the ball that it rolls on. */
function measuredBody(physics: BodyKit, { geometry, scale }: Mesh, density: number): Body {
  scale.setScalar(Math.cbrt(scale.x * scale.y * scale.z));
  if (!geometry.boundingSphere) geometry.computeBoundingSphere();
  const mass = Math.max(LIGHTEST, hullVolume(geometryHull(geometry), scale) * density);
  const body = new MarkedBody({
    mass,
    material: physics.stoneMaterial,
    linearDamping: 0.018,
    angularDamping: 0.055,
    ...SLEEP,
  });
  return body.addShape(new Sphere((geometry.boundingSphere?.radius ?? 0.5) * scale.x));
}

function restoredBody(physics: BodyKit, { body: captured, turn }: BoulderRecord): Body {
  const { mass, linearDamping, angularDamping, velocity, angularVelocity, shapes } = captured;
  const [ball] = shapes;
  if (!ball?.radius) throw new Error('Boulder requires its actual single mesh and native Sphere');
  const body = new MarkedBody({ mass, material: physics.stoneMaterial, linearDamping, angularDamping, ...SLEEP });
  copyPoint(sample.fromArray(velocity).applyQuaternion(turn), body.velocity);
  copyPoint(sample.fromArray(angularVelocity).applyQuaternion(turn), body.angularVelocity);
  return body.addShape(new Sphere(ball.radius), new Vec3(...ball.position), new BodyQuaternion(...ball.quaternion));
}

/** It has rolled off the edge of a flat map. */
export function hasLeftMap({ surface }: BodyKit, { position }: Body): boolean {
  return !surface && position.y < LOST;
}

/** Hands a share of a blow's energy on to a stone, up to 3 m/s. */
export function pushStone(physics: BodyKit, body: Body, { energy, position, direction }: PartImpact, share: number) {
  if (energy <= 0) return;
  const push = Math.min(3 * body.mass, share * Math.sqrt(2 * body.mass * energy));
  physics.impulse(body, copyPoint(position, sample), copyPoint(direction, up).multiplyScalar(push));
}

/** Calls back for places all over the sphere's footprint, with the height of the sphere's underside over them. */
function overFootprint(radius: number, visit: (dx: number, dz: number, rise: number) => void): void {
  for (let i = -4; i <= 4; i++) {
    for (let j = -4; j <= 4; j++) {
      const [dx, dz] = [(i * radius) / 4, (j * radius) / 4];
      const square = radius * radius - dx * dx - dz * dz;
      if (square >= 0) visit(dx, dz, Math.sqrt(square));
    }
  }
}

/** Where a sphere just clears the ground under all of its footprint. */
function restingHeight(x: number, z: number, radius: number, height: HeightAt): number {
  let highest = Number.NEGATIVE_INFINITY;
  overFootprint(radius, (dx, dz, rise) => {
    highest = Math.max(highest, height(x + dx, z + dz) + rise);
  });
  return highest + GAP;
}

function restOnSphere(position: Vector3, radius: number, surface: SphericalSurface): void {
  surface.upAt(position, up);
  const ground = surface.surfacePoint(up.clone());
  const { right } = surface.frameAt(ground);
  across.copy(right).projectOnPlane(up).normalize();
  along.crossVectors(up, across);
  let highest = Number.NEGATIVE_INFINITY;
  overFootprint(radius, (dx, dz, rise) => {
    sample.copy(ground).addScaledVector(across, dx).addScaledVector(along, dz);
    const under = surface.surfacePoint(surface.upAt(sample, sample));
    highest = Math.max(highest, under.sub(ground).dot(up) + rise);
  });
  position.copy(ground).addScaledVector(up, highest + GAP);
}
