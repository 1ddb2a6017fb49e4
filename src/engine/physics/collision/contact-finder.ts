import {
  type Body,
  type Box,
  type ContactEquation,
  type ContactMaterial,
  type ConvexPolyhedron,
  type FrictionEquation,
  type Heightfield,
  type Material,
  Narrowphase,
  Quaternion,
  Shape,
  type Sphere,
  Transform,
  Vec3,
  type World,
} from 'cannon-es';
import { Vector3 } from 'three';
import { copyPoint } from '../../../math/vectors';
import type { GroundFrame } from '../../contracts/ground-frame';
import { meetBoxes } from './box-contacts';
import { isClearOfField } from './field-clearance';
import { meetField } from './field-contacts';
import { meetHulls } from './hull-contacts';
import { hullData } from './hull-data';
import { Manifold, NEAR } from './manifold';
import { HEADROOM, pointInHull, pointOnField, pointOnPlanet } from './point-contacts';
import { GROUP, packedShapes } from './shape-pack';
import { sphereInBox, sphereOnField } from './sphere-contacts';

const { SPHERE, BOX, CONVEXPOLYHEDRON, HEIGHTFIELD, PARTICLE, CYLINDER } = Shape.types;

/** One of the two shapes that are compared, where it is in the world. */
class Side {
  body!: Body;
  shape!: Shape;
  readonly position = new Vec3();
  readonly quaternion = new Quaternion();

  place(body: Body, index: number): void {
    this.body = body;
    this.shape = body.shapes[index]!;
    body.quaternion.mult(body.shapeOrientations[index]!, this.quaternion);
    Transform.pointToWorldFrame(body.position, body.quaternion, body.shapeOffsets[index]!, this.position);
  }
}

/** How cannon-es's own table of contact handlers, keyed by both shape types, is called. */
type Handler = (
  a: Shape,
  b: Shape,
  positionA: Vec3,
  positionB: Vec3,
  quaternionA: Quaternion,
  quaternionB: Quaternion,
  bodyA: Body,
  bodyB: Body,
  ownA: Shape,
  ownB: Shape,
  justTest: boolean,
) => unknown;

/** With fewer shapes than this it is not worth looking for those that are near. */
const MANY_SHAPES = 4;

const normal = new Vec3();
const point = new Vec3();
const middle = new Vec3();
const before = new Vec3();
const pull = new Vector3();
const down = new Vec3();

/**
 * Narrow phase. Finds where bodies overlap. Boxes, convex shapes, spheres and the ground have searches of their own;
 * every other pair of shapes goes to cannon-es's handlers.
 */
export class ContactFinder extends Narrowphase {
  /** In a spherical world: points stand on its true ground, which its patches only come near, and fall to its centre. */
  planet?: { ground: GroundFrame; isTerrain(body: Body): boolean };
  private readonly manifold = new Manifold();
  private readonly one = new Side();
  private readonly other = new Side();
  private readonly materials = new MaterialPairs();

  override getContacts(
    first: Body[],
    second: Body[],
    world: World,
    result: ContactEquation[],
    pool: ContactEquation[],
    frictionResult: FrictionEquation[],
    frictionPool: FrictionEquation[],
  ): void {
    this.contactPointPool = pool;
    this.frictionEquationPool = frictionPool;
    this.result = result;
    this.frictionResult = frictionResult;
    for (let index = 0; index < pool.length; index++) pool[index]!.friction = 0;
    for (let index = 0; index < first.length; index++) {
      const a = first[index]!;
      const b = second[index]!;
      if (b.shapes[0]?.type === HEIGHTFIELD && isClearOfField(a, b)) continue;
      const material = this.materials.between(a.material, b.material, world);
      if (a.shapes.length > b.shapes.length) this.compare(b, a, material, world);
      else this.compare(a, b, material, world);
    }
  }

  /** Notes on the contact itself its pair's friction; the solver does the rest. */
  override createFrictionEquationsFromContact(contact: ContactEquation): boolean {
    const { bi, bj, si, sj } = contact;
    let { friction } = this.currentContactMaterial;
    const a = si.material ?? bi.material;
    const b = sj.material ?? bj.material;
    if (a && b && a.friction >= 0 && b.friction >= 0) friction = a.friction * b.friction;
    const perMass = bi.invMass + bj.invMass;
    const gravity = this.world.frictionGravity ?? this.world.gravity;
    contact.friction = friction;
    // As in cannon-es, a blow of any force passes no more than this sideways: what is struck glances off.
    contact.slip = perMass > 0 ? (friction * gravity.length()) / perMass : 0;
    // A point lands on its feet and runs on: it never feels more friction than its weight gives.
    if (si.type === PARTICLE || sj.type === PARTICLE) contact.slip *= this.world.dt;
    return false;
  }

  /** Every shape of the smaller body with those of the larger one that are near it. */
  private compare(small: Body, large: Body, material: ContactMaterial | undefined, world: World): void {
    const { one, other } = this;
    const pack = large.shapes.length >= MANY_SHAPES ? packedShapes(large) : undefined;
    for (let index = 0; index < small.shapes.length; index++) {
      one.place(small, index);
      const radius = one.shape.type === PARTICLE ? HEADROOM + NEAR : one.shape.boundingSphereRadius + NEAR;
      if (pack) Transform.pointToLocalFrame(large.position, large.quaternion, one.position, middle);
      for (let partner = 0; partner < large.shapes.length; partner++) {
        if (pack) {
          if (partner % GROUP === 0 && !isWithin(pack.groups, (6 * partner) / GROUP, middle, radius)) {
            partner += GROUP - 1;
            continue;
          }
          if (!isWithin(pack.bounds, 6 * partner, middle, radius)) continue;
        }
        other.place(large, partner);
        if (!mayTouch(one, other)) continue;
        this.currentContactMaterial =
          this.materials.between(one.shape.material, other.shape.material, world) ??
          material ??
          world.defaultContactMaterial;
        if (one.shape.type <= other.shape.type) this.meet(one, other);
        else this.meet(other, one);
      }
    }
  }

  /** `low` has the smaller type number, as cannon-es's handlers expect it. */
  private meet(low: Side, high: Side): void {
    const { manifold } = this;
    const a = low.shape;
    const b = high.shape;
    if (b.type === HEIGHTFIELD) {
      const field = b as Heightfield;
      if (a.type === SPHERE) {
        sphereOnField(a as Sphere, field, low.position, high.position, high.quaternion, manifold);
        this.addGroundContacts(low, high);
      } else if (isHull(a)) {
        meetField(a, low.position, low.quaternion, field, high.position, high.quaternion, manifold);
        this.addGroundContacts(low, high);
      } else this.handOver(low, high);
    } else if (a.type === HEIGHTFIELD && isHull(b)) {
      meetField(b, high.position, high.quaternion, a as Heightfield, low.position, low.quaternion, manifold);
      this.addGroundContacts(high, low);
    } else if (a.type === HEIGHTFIELD && b.type === PARTICLE) {
      const { planet } = this;
      if (planet?.isTerrain(low.body))
        pointOnPlanet(high.position, planet.ground, low.position, low.quaternion, manifold);
      else pointOnField(high.position, a as Heightfield, low.position, low.quaternion, manifold);
      this.addGroundContacts(high, low);
    } else if (a.type === BOX && b.type === BOX) {
      meetBoxes(a as Box, b as Box, low.position, high.position, low.quaternion, high.quaternion, manifold);
      this.addSolidContacts(low, high);
    } else if (isHull(a) && isHull(b)) {
      meetHulls(hullData(a), hullData(b), low.position, high.position, low.quaternion, high.quaternion, manifold);
      this.addSolidContacts(low, high);
    } else if (a.type === SPHERE && b.type === BOX) {
      sphereInBox(a as Sphere, b as Box, low.position, high.position, high.quaternion, manifold);
      this.addSolidContacts(low, high);
    } else if (b.type === PARTICLE && isHull(a)) this.addPointContact(high, low, a);
    else if (a.type === PARTICLE && isHull(b)) this.addPointContact(low, high, b);
    else this.handOver(low, high);
  }

  private addPointContact(point: Side, solid: Side, hull: Box | ConvexPolyhedron): void {
    // Where the point was a step ago, as the solid sees it.
    point.body.velocity.vsub(solid.body.velocity, before);
    before.scale(-this.world.dt, before);
    before.vadd(point.position, before);
    const { position, quaternion } = solid;
    copyPoint(this.planet?.ground.gravity(point.position, pull) ?? this.world.gravity, down);
    pointInHull(point.position, before, hullData(hull), position, quaternion, down, this.manifold);
    this.addSolidContacts(point, solid);
  }

  private handOver(low: Side, high: Side): void {
    const a = low.shape;
    const b = high.shape;
    const handler = (this as unknown as Record<number, Handler | undefined>)[a.type | b.type];
    handler?.call(
      this,
      a,
      b,
      low.position,
      high.position,
      low.quaternion,
      high.quaternion,
      low.body,
      high.body,
      a,
      b,
      false,
    );
  }

  /** Turns the manifold of two solids into contacts: points on b from the middle of a, in world axes. */
  private addSolidContacts(a: Side, b: Side): void {
    const { manifold } = this;
    const kept = manifold.choose();
    for (let index = 0; index < kept; index++) {
      const at = manifold.chosen[index]!;
      const contact = this.createContactEquation(a.body, b.body, a.shape, b.shape);
      contact.ni.set(manifold.nx[at]!, manifold.ny[at]!, manifold.nz[at]!);
      point.set(manifold.x[at]!, manifold.y[at]!, manifold.z[at]!);
      point.vadd(a.position, point);
      point.vsub(b.body.position, contact.rj);
      point.addScaledVector(manifold.depth[at]!, contact.ni, point);
      point.vsub(a.body.position, contact.ri);
      this.result.push(contact);
      this.createFrictionEquationsFromContact(contact);
    }
  }

  /** Turns the manifold of a shape in the ground into contacts: points on the shape, in the field's frame. */
  private addGroundContacts(solid: Side, field: Side): void {
    const { manifold } = this;
    const kept = manifold.choose();
    for (let index = 0; index < kept; index++) {
      const at = manifold.chosen[index]!;
      const contact = this.createContactEquation(solid.body, field.body, solid.shape, field.shape);
      normal.set(manifold.nx[at]!, manifold.ny[at]!, manifold.nz[at]!);
      field.quaternion.vmult(normal, normal);
      point.set(manifold.x[at]!, manifold.y[at]!, manifold.z[at]!);
      field.quaternion.vmult(point, point);
      point.vadd(field.position, point);
      normal.negate(contact.ni);
      point.vsub(solid.body.position, contact.ri);
      point.addScaledVector(manifold.depth[at]!, normal, point);
      point.vsub(field.body.position, contact.rj);
      this.result.push(contact);
      this.createFrictionEquationsFromContact(contact);
    }
  }
}

function isHull(shape: Shape): shape is Box | ConvexPolyhedron {
  return shape.type === BOX || shape.type === CONVEXPOLYHEDRON || shape.type === CYLINDER;
}

function mayTouch(a: Side, b: Side): boolean {
  if ((a.shape.collisionFilterMask & b.shape.collisionFilterGroup) === 0) return false;
  if ((b.shape.collisionFilterMask & a.shape.collisionFilterGroup) === 0) return false;
  const reach = a.shape.boundingSphereRadius + b.shape.boundingSphereRadius + NEAR;
  return a.position.distanceSquared(b.position) < reach * reach;
}

function isWithin(bounds: Float64Array, at: number, { x, y, z }: Vec3, margin: number): boolean {
  return (
    x > bounds[at]! - margin &&
    y > bounds[at + 1]! - margin &&
    z > bounds[at + 2]! - margin &&
    x < bounds[at + 3]! + margin &&
    y < bounds[at + 4]! + margin &&
    z < bounds[at + 5]! + margin
  );
}

/** cannon-es finds the figures of two materials by a text put together anew for every pair of bodies. */
class MaterialPairs {
  private readonly known = new Map<number, ContactMaterial | undefined>();
  private count = 0;

  between(a: Material | null, b: Material | null, world: World): ContactMaterial | undefined {
    if (!a || !b) return undefined;
    if (this.count !== world.contactmaterials.length) {
      this.known.clear();
      this.count = world.contactmaterials.length;
    }
    const key = Math.min(a.id, b.id) * 65536 + Math.max(a.id, b.id);
    if (!this.known.has(key)) this.known.set(key, world.getContactMaterial(a.pairsAs ?? a, b.pairsAs ?? b));
    return this.known.get(key);
  }
}
