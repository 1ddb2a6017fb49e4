import { type Body, type Shape, Vec3, type World } from 'cannon-es';
import { type Matrix4, type Object3D, Quaternion, Sphere, Triangle, Vector3 } from 'three';
import { type CollideEvent, contactPointOn, convexHullOfPoints, MarkedBody } from '../../../../engine/library';
import { leastOf } from '../../../../math/lists';
import { copyPoint, copyRotation, type Point3, toQuadruple, toTriple } from '../../../../math/vectors';
import { isGroundBody } from '../../../planet-trajectory';
import { colliderShape } from '../colliders/collider-shapes';
import { type FallingCellPart, PART_KINDS } from './cell-part';

interface Ground {
  signedDistance(point: Readonly<Point3>): number;
}

export interface GroundTouch {
  readonly position: Vector3;
  /** Along the contact's normal, m/s. */
  readonly speed: number;
}

/** A part as it was when the cell stopped living, in the body's frame. */
interface FrozenPart {
  readonly points: readonly Vector3[];
  readonly bounds: Sphere;
  readonly collider?: { readonly shape: Shape; readonly offset: Vec3 };
}

/** kg, and kg for each m² of the squared radius. */
const MASS = { base: 8000, perArea: 4 };
const DAMPING = { linearDamping: 0.008, angularDamping: 0.07 };
/** m */
const SLAB = 0.18;
const SOLE_POINTS = 84;
/** Of a soft part: enough to tell whether it is in the ground. */
const SOFT_POINTS = 120;
/** In a part's radii: higher over the ground, no slope of the planet reaches it. */
const CLEAR_OF_GROUND = 2;

const point = new Vector3();
const turn = new Quaternion();

/** Each next point is the one farthest from all that are chosen. */
function spreadOut(points: readonly Vector3[], count: number): Vector3[] {
  const chosen: Vector3[] = [];
  const gaps = new Float64Array(points.length).fill(Infinity);
  let next = points[0];
  while (next && chosen.length < count) {
    const last = next;
    chosen.push(last);
    next = undefined;
    let widest = 1e-8;
    for (let index = 0; index < points.length; index++) {
      const gap = Math.min(gaps[index]!, points[index]!.distanceToSquared(last));
      gaps[index] = gap;
      if (gap <= widest) continue;
      widest = gap;
      next = points[index];
    }
  }
  return chosen;
}

/** A sector's hull would be a wedge of air: it collides as one thin tile of its skin. */
function slabOf(part: FallingCellPart, fromWorld: Matrix4): Vector3[] {
  const face = part.middleFace().map((corner) => corner.applyMatrix4(fromWorld));
  const outward = new Triangle(...face).getNormal(new Vector3());
  if (outward.dot(face[0]!) < 0) outward.negate();
  return [...face, ...face.map((corner) => corner.clone().addScaledVector(outward, -SLAB))];
}

function freeze(part: FallingCellPart, fromWorld: Matrix4): FrozenPart {
  const vertices = part.vertices(fromWorld);
  const bounds = new Sphere().setFromPoints(vertices);
  const isSkin = part.kind === 'membrane';
  const hull = PART_KINDS[part.kind].hard && convexHullOfPoints(isSkin ? slabOf(part, fromWorld) : vertices);
  if (!hull) {
    const stride = Math.ceil(vertices.length / SOFT_POINTS);
    return { bounds, points: vertices.filter((_, index) => index % stride === 0) };
  }
  const points = isSkin ? vertices : hull.vertices.map((corner) => corner.clone().add(hull.position));
  return { bounds, points, collider: { shape: colliderShape(hull), offset: copyPoint(hull.position, new Vec3()) } };
}

/** The rigid body of a cell that has stopped floating. It stands on the exact ground with points of its own skin. */
export class CellHulk {
  readonly body: Body;
  private readonly parts: Map<FallingCellPart, FrozenPart>;
  private hardestTouch: GroundTouch | null = null;

  constructor(
    private readonly world: World,
    cell: { readonly id: string; readonly group: Object3D; readonly rig: { readonly radius: number } },
    parts: readonly FallingCellPart[],
    velocity: Readonly<Point3>,
  ) {
    const { id, group, rig } = cell;
    const fromWorld = group.matrixWorld.clone().invert();
    this.parts = new Map(parts.map((part) => [part, freeze(part, fromWorld)]));
    const body = new MarkedBody({ mass: MASS.base + MASS.perArea * rig.radius ** 2, ...DAMPING, allowSleep: false });
    copyPoint(group.position, body.position);
    copyRotation(group.quaternion, body.quaternion);
    copyPoint(velocity, body.velocity);
    body.cellFallingCell = id;
    body.cellTerrainContactOnly = true;
    body.cellRaycastUsesVisualMesh = true;
    body.addEventListener('collide', this.touched);
    this.body = body;
    this.reshape();
    world.addBody(body);
  }

  /** Outside the physics step only. */
  lose(part: FallingCellPart): void {
    const hadCollider = this.parts.get(part)?.collider !== undefined;
    this.parts.delete(part);
    if (hadCollider) this.reshape();
  }

  /** N·s along a unit direction, at a point of the world. */
  push(impulse: number, direction: Vector3, at: Vector3): void {
    const { body } = this;
    body.applyImpulse(copyPoint(direction, new Vec3()).scale(impulse), copyPoint(at, new Vec3()).vsub(body.position));
  }

  /** The hardest touch of the ground since the last call. */
  takeTouch(): GroundTouch | null {
    const touch = this.hardestTouch;
    this.hardestTouch = null;
    return touch;
  }

  isOnGround(): boolean {
    const { body } = this;
    return this.world.contacts.some(
      ({ bi, bj }) => (bi === body && isGroundBody(bj)) || (bj === body && isGroundBody(bi)),
    );
  }

  /** The part's lowest point, where that lies more than `depth` m under the ground. */
  buriedPoint(part: FallingCellPart, ground: Ground, depth: number): Vector3 | null {
    const { bounds, points } = this.parts.get(part)!;
    const { position, quaternion } = this.body;
    turn.copy(quaternion);
    const toWorld = (local: Vector3) => point.copy(local).applyQuaternion(turn).add(position);
    if (ground.signedDistance(toWorld(bounds.center)) > CLEAR_OF_GROUND * bounds.radius) return null;
    const lowest = leastOf(points, (local) => ground.signedDistance(toWorld(local)), -depth);
    return lowest ? toWorld(lowest).clone() : null;
  }

  state() {
    const { id, mass, position, quaternion, velocity, angularVelocity, shapes, cellTerrainSolePoints } = this.body;
    return {
      id,
      mass,
      position: toTriple(position),
      quaternion: toQuadruple(quaternion),
      velocity: toTriple(velocity),
      angularVelocity: toTriple(angularVelocity),
      shapes: shapes.length,
      terrainSamples: cellTerrainSolePoints?.length ?? 0,
    };
  }

  dispose(): void {
    this.body.removeEventListener('collide', this.touched);
    this.world.removeBody(this.body);
  }

  private reshape(): void {
    const { body } = this;
    // cannon-es takes the inertia from the bounds at the moment when a shape is added.
    const attitude = body.quaternion.clone();
    body.quaternion.set(0, 0, 0, 1);
    while (body.shapes.length > 0) body.removeShape(body.shapes.at(-1)!);
    const soles: Vector3[] = [];
    const clouds = [];
    for (const [{ kind }, { collider, points }] of this.parts) {
      if (!collider) continue;
      body.addShape(collider.shape, collider.offset);
      soles.push(...points);
      if (kind !== 'membrane') clouds.push({ center: collider.offset, points });
    }
    body.cellTerrainSolePoints = spreadOut(soles, SOLE_POINTS);
    body.cellTerrainSupportClouds = clouds;
    body.quaternion.copy(attitude);
    body.updateInertiaWorld(true);
    body.aabbNeedsUpdate = true;
  }

  private readonly touched = ({ body: other, contact }: CollideEvent): void => {
    if (!isGroundBody(other)) return;
    const speed = Math.abs(contact.getImpactVelocityAlongNormal());
    if (this.hardestTouch && this.hardestTouch.speed >= speed) return;
    this.hardestTouch = { position: contactPointOn(this.body, contact, new Vector3()), speed };
  };
}
