import {
  type Body,
  type Box,
  type ContactEquation,
  type ConvexPolyhedron,
  type Cylinder,
  type FrictionEquation,
  type Heightfield,
  Narrowphase,
  type Quaternion,
  type Shape,
  Vec3,
  type World,
} from 'cannon-es';
import { groundProbes, meetField } from './field-contacts';
import { Manifold } from './manifold';

const normal = new Vec3();
const point = new Vec3();

/** Finds where bodies overlap: the engine's own finder with its slow and faulty parts replaced. */
export class ContactFinder extends Narrowphase {
  private readonly manifold = new Manifold();

  override getContacts(
    first: Body[],
    second: Body[],
    world: World,
    result: ContactEquation[],
    pool: ContactEquation[],
    frictionResult: FrictionEquation[],
    frictionPool: FrictionEquation[],
  ): void {
    for (let index = 0; index < pool.length; index++) (pool[index] as ContactEquation).slip = 0;
    super.getContacts(first, second, world, result, pool, frictionResult, frictionPool);
  }

  /** Notes on the contact itself how much friction it may have at most; the solver does the rest. */
  override createFrictionEquationsFromContact(contact: ContactEquation): boolean {
    const { bi, bj, si, sj } = contact;
    let { friction } = this.currentContactMaterial;
    const a = si.material ?? bi.material;
    const b = sj.material ?? bj.material;
    if (a && b && a.friction >= 0 && b.friction >= 0) friction = a.friction * b.friction;
    const perMass = bi.invMass + bj.invMass;
    const gravity = this.world.frictionGravity ?? this.world.gravity;
    contact.slip = perMass > 0 ? (friction * gravity.length()) / perMass : 0;
    return false;
  }

  override boxHeightfield(
    box: Box,
    field: Heightfield,
    boxPosition: Vec3,
    fieldPosition: Vec3,
    boxTurn: Quaternion,
    fieldTurn: Quaternion,
    boxBody: Body,
    fieldBody: Body,
  ): true | undefined {
    const probes = groundProbes(box);
    return this.standOnField(probes, box, field, boxPosition, fieldPosition, boxTurn, fieldTurn, boxBody, fieldBody);
  }

  override convexHeightfield(
    hull: ConvexPolyhedron,
    field: Heightfield,
    hullPosition: Vec3,
    fieldPosition: Vec3,
    hullTurn: Quaternion,
    fieldTurn: Quaternion,
    hullBody: Body,
    fieldBody: Body,
  ): true | undefined {
    const probes = groundProbes(hull);
    return this.standOnField(
      probes,
      hull,
      field,
      hullPosition,
      fieldPosition,
      hullTurn,
      fieldTurn,
      hullBody,
      fieldBody,
    );
  }

  override heightfieldCylinder(
    field: Heightfield,
    cylinder: Cylinder,
    fieldPosition: Vec3,
    cylinderPosition: Vec3,
    fieldTurn: Quaternion,
    cylinderTurn: Quaternion,
    fieldBody: Body,
    cylinderBody: Body,
  ): true | undefined {
    return this.convexHeightfield(
      cylinder,
      field,
      cylinderPosition,
      fieldPosition,
      cylinderTurn,
      fieldTurn,
      cylinderBody,
      fieldBody,
    );
  }

  private standOnField(
    probes: Float64Array,
    shape: Shape,
    field: Heightfield,
    position: Vec3,
    fieldPosition: Vec3,
    turn: Quaternion,
    fieldTurn: Quaternion,
    body: Body,
    fieldBody: Body,
  ): true | undefined {
    const { manifold } = this;
    meetField(probes, shape.boundingSphereRadius, position, turn, field, fieldPosition, fieldTurn, manifold);
    if (manifold.count === 0) return undefined;
    body.position.vsub(fieldPosition, point);
    fieldTurn.conjugate().vmult(point, point);
    const kept = manifold.choose(point.x, point.y, point.z);
    for (let index = 0; index < kept; index++) {
      const at = manifold.chosen[index] as number;
      const contact = this.createContactEquation(body, fieldBody, shape, field, shape, field);
      normal.set(manifold.nx[at] as number, manifold.ny[at] as number, manifold.nz[at] as number);
      fieldTurn.vmult(normal, normal);
      point.set(manifold.x[at] as number, manifold.y[at] as number, manifold.z[at] as number);
      fieldTurn.vmult(point, point);
      point.vadd(fieldPosition, point);
      normal.negate(contact.ni);
      point.vsub(body.position, contact.ri);
      point.addScaledVector(manifold.depth[at] as number, normal, point);
      point.vsub(fieldBody.position, contact.rj);
      this.result.push(contact);
      this.createFrictionEquationsFromContact(contact);
    }
    return true;
  }
}
