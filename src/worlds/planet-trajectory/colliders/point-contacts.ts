import { Body, type ContactEquation, type ContactMaterial, Vec3, type World } from 'cannon-es';
import { Vector3 } from 'three';
import { isWoken } from '../../../engine/library';
import { emptyList } from '../../../math/lists';
import { copyPoint, type Point3 } from '../../../math/vectors';
import type { PlanetGround } from '../ground/planet-ground';
import { chooseCloudPoints } from './support-clouds';

/** A point this near to the ground touches it, m. */
const TOUCH = 0.003;
const SOLE = { stiffness: 1e8, relaxation: 3 };
/** Down to what depth under the ground a point has friction, m. */
const GRIP_DEPTH = {
  /** The tank's tracks bring their own. */
  none: Number.NEGATIVE_INFINITY,
  /** With friction at its buried roots, a tree that is pushed out of the ground would jump instead of tipping. */
  fragment: 0.15,
  any: Number.POSITIVE_INFINITY,
};

const place = new Vec3();
const normal = new Vector3();
const up = new Vector3();

/** Contacts of chosen points of bodies with the exact ground, between the narrow phase and the solver. */
export class PointContacts {
  /** This step's contacts of sole points; `bi` is the body that stands. The world reuses them in the next step. */
  readonly soles: ContactEquation[] = [];
  /** Sleeping bodies that this step's contacts are about to wake. */
  private readonly stirred = new Set<Body>();

  /** @param support The static body that stands for the exact ground. */
  constructor(
    private readonly world: World,
    private readonly ground: PlanetGround,
    private readonly support: Body,
  ) {}

  addSoles(patchBodyOf: (body: Body) => Body | undefined): void {
    const { contacts, bodies, dt } = this.world;
    const first = contacts.length;
    for (let index = 0; index < bodies.length; index++) {
      const body = bodies[index]!;
      const { cellTerrainSolePoints: points, cellTerrainSupportClouds: clouds } = body;
      if (!points || !body.collisionResponse || body.shapes.length === 0) continue;
      const target = body.cellTerrainContactOnly ? this.support : patchBodyOf(body);
      if (!target) continue;
      this.stand(body, points, target, gripDepthOf(body));
      if (!clouds) continue;
      chooseCloudPoints(body, clouds, this.ground);
      this.stand(body, body.cellTerrainExtraPoints!, target, gripDepthOf(body));
    }
    emptyList(this.soles);
    for (let index = first; index < contacts.length; index++) {
      const contact = contacts[index]!;
      contact.restitution = 0;
      contact.setSpookParams(SOLE.stiffness, SOLE.relaxation, dt);
      this.soles.push(contact);
    }
  }

  addRubbleCorners(): void {
    const { stirred } = this;
    const { contacts, bodies } = this.world;
    if (stirred.size > 0) stirred.clear();
    for (let index = 0; index < contacts.length; index++) {
      const { bi, bj } = contacts[index]!;
      if (isWoken(bi, bj)) stirred.add(bi);
      if (isWoken(bj, bi)) stirred.add(bj);
    }
    for (let index = 0; index < bodies.length; index++) {
      const body = bodies[index]!;
      const corners = body.sourceRubbleCorners;
      if (!corners || (body.sleepState === Body.SLEEPING && !stirred.has(body))) continue;
      if (body.collisionResponse && body.shapes[0]?.collisionResponse) {
        this.stand(body, corners, this.support, GRIP_DEPTH.any);
      }
    }
  }

  /** One contact for each of the points, given in the body's frame, that touches the ground. */
  private stand(body: Body, points: readonly Readonly<Point3>[], target: Body, gripDepth: number): void {
    const { ground, world } = this;
    const { narrowphase } = world;
    let material: ContactMaterial | undefined;
    for (let index = 0; index < points.length; index++) {
      body.pointToWorldFrame(copyPoint(points[index]!, place), place);
      const gap = ground.signedDistance(place);
      if (!(gap <= TOUCH)) continue;
      ground.normalAt(place, normal);
      ground.upAt(place, up);
      material ??= this.materialBetween(body, target);
      narrowphase.currentContactMaterial = material;
      const contact = narrowphase.createContactEquation(body, target, body.shapes[0]!, target.shapes[0]!);
      contact.ni.set(-normal.x, -normal.y, -normal.z);
      place.vsub(body.position, contact.ri);
      place.set(place.x - up.x * gap, place.y - up.y * gap, place.z - up.z * gap).vsub(target.position, contact.rj);
      world.contacts.push(contact);
      if (-gap <= gripDepth) narrowphase.createFrictionEquationsFromContact(contact, world.frictionEquations);
    }
  }

  private materialBetween(body: Body, target: Body): ContactMaterial {
    const { world } = this;
    const own = body.shapes[0]!.material ?? body.material;
    const other = target.material?.pairsAs ?? target.material;
    return (own && other && world.getContactMaterial(own, other)) ?? world.defaultContactMaterial;
  }
}

function gripDepthOf(body: Body): number {
  if (body.cellFallingCell !== undefined) return GRIP_DEPTH.any;
  return body.cellNativeDebris ? GRIP_DEPTH.fragment : GRIP_DEPTH.none;
}
