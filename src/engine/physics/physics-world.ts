import {
  AABB,
  type ArrayCollisionMatrix,
  Body,
  type Constraint,
  type ContactEquation,
  type Equation,
  type FrictionEquation,
  type Ray,
  type RaycastResult,
  Vec3,
  World,
} from 'cannon-es';
import { GRAVITY } from '../../math/ballistics';
import { emptyList } from '../../math/lists';
import { BodySweep } from './collision/body-sweep';
import { ContactFinder } from './collision/contact-finder';
import { ContactPairs } from './collision/contact-pairs';
import { RayCaster, type RayMode } from './queries/ray-caster';
import { moveBody } from './solver/body-motion';
import { ContactSolver } from './solver/contact-solver';
import { brakeRolling } from './solver/rolling-resistance';

type RayOptions = Parameters<Ray['intersectWorld']>[1];
type RayCallback = (hit: RaycastResult) => void;

interface WorldOptions {
  gravity?: Vec3;
  /** Sizes friction where the real pull comes as forces, as on a planet. Only its length counts. */
  frictionGravity?: Vec3;
  allowSleep?: boolean;
  iterations?: number;
  broadphase?: BodySweep;
}

const rayBox = new AABB();
/** Told when all contacts of a step are known, but nothing has been pushed yet: a listener may still disable some. */
export const CONTACTS_FOUND = 'contactsFound';
const FOUND = { type: CONTACTS_FOUND };
const PRE_STEP = { type: 'preStep' };
const POST_STEP = { type: 'postStep' };
const noFriction: FrictionEquation[] = [];

/**
 * The rigid-body world of the game: cannon-es's, with our own broad phase, narrow phase, solver and rays, and a step
 * that touches standing bodies only where something meets them. Nothing global is patched, so several worlds live side
 * by side. A step runs in cannon-es's order: gravity, subsystems, contacts and "collide" events, solver, damping,
 * "preStep", motion, clearing of forces, "postStep", sleep.
 */
export class PhysicsWorld extends World {
  private readonly caster = new RayCaster();
  private readonly found: Body[] = [];
  /** All bodies but the static ones. */
  private readonly movers: Body[] = [];
  private readonly first: Body[] = [];
  private readonly second: Body[] = [];
  private readonly spareContacts: ContactEquation[] = [];
  private readonly touch: { type: string; body?: Body; contact?: ContactEquation } = { type: Body.COLLIDE_EVENT_NAME };

  constructor({
    gravity = new Vec3(0, -GRAVITY, 0),
    frictionGravity,
    allowSleep = true,
    iterations = 8,
    broadphase = new BodySweep(),
  }: WorldOptions = {}) {
    if ((frictionGravity ?? gravity).isZero()) {
      throw new Error('PhysicsWorld: without gravity or frictionGravity nothing would have friction');
    }
    super({ gravity, frictionGravity, allowSleep, broadphase, solver: new ContactSolver(iterations) });
    this.narrowphase = new ContactFinder(this);
    this.collisionMatrix = new ContactPairs() as unknown as ArrayCollisionMatrix;
    this.collisionMatrixPrevious = new ContactPairs() as unknown as ArrayCollisionMatrix;
  }

  override internalStep(dt: number): void {
    const { movers, gravity } = this;
    this.dt = dt;
    this.gatherMovers();
    for (const { type, mass, force } of movers) if (type === Body.DYNAMIC) force.addScaledVector(mass, gravity, force);
    for (const subsystem of this.subsystems) subsystem.update();
    this.findContacts();
    this.dispatchEvent(FOUND);
    this.tellTouches();
    this.solve(dt);
    damp(movers, dt);
    this.dispatchEvent(PRE_STEP);
    for (let index = 0; index < movers.length; index++) {
      const body = movers[index]!;
      moveBody(body, dt);
      body.force.set(0, 0, 0);
      body.torque.set(0, 0, 0);
    }
    this.broadphase.dirty = true;
    this.stepnumber++;
    this.dispatchEvent(POST_STEP);
    if (this.allowSleep) for (const body of movers) body.sleepTick(this.time);
  }

  override raycastAll(from: Vec3, to: Vec3, options: RayOptions = {}, callback?: RayCallback): boolean {
    return this.cast(from, to, options, 'all', undefined, callback);
  }

  override raycastAny(from: Vec3, to: Vec3, options: RayOptions = {}, result?: RaycastResult): boolean {
    return this.cast(from, to, options, 'any', result);
  }

  override raycastClosest(from: Vec3, to: Vec3, options: RayOptions = {}, result?: RaycastResult): boolean {
    return this.cast(from, to, options, 'closest', result);
  }

  private cast(
    from: Vec3,
    to: Vec3,
    options: RayOptions,
    mode: RayMode,
    result: RaycastResult | undefined,
    callback?: RayCallback,
  ): boolean {
    rayBox.lowerBound.set(Math.min(from.x, to.x), Math.min(from.y, to.y), Math.min(from.z, to.z));
    rayBox.upperBound.set(Math.max(from.x, to.x), Math.max(from.y, to.y), Math.max(from.z, to.z));
    emptyList(this.found);
    this.broadphase.aabbQuery(this, rayBox, this.found);
    return this.caster.cast(this.found, from, to, options, mode, result, callback);
  }

  private gatherMovers(): void {
    const { bodies, movers } = this;
    emptyList(movers);
    for (let index = 0; index < bodies.length; index++) {
      const body = bodies[index]!;
      if (body.type !== Body.STATIC) movers.push(body);
    }
  }

  private findContacts(): void {
    const { first, second, contacts, spareContacts, constraints } = this;
    emptyList(first);
    emptyList(second);
    this.broadphase.collisionPairs(this, first, second);
    for (const link of constraints) if (!link.collideConnected) this.dropPair(link);
    const previous = this.collisionMatrixPrevious;
    this.collisionMatrixPrevious = this.collisionMatrix;
    this.collisionMatrix = previous;
    previous.reset();
    for (let index = 0; index < contacts.length; index++) spareContacts.push(contacts[index]!);
    emptyList(contacts);
    this.narrowphase.getContacts(first, second, this, contacts, spareContacts, this.frictionEquations, noFriction);
  }

  private dropPair({ bodyA, bodyB }: Constraint): void {
    const { first, second } = this;
    for (let index = first.length - 1; index >= 0; index--) {
      const a = first[index];
      const b = second[index];
      if ((a !== bodyA || b !== bodyB) && (a !== bodyB || b !== bodyA)) continue;
      first.splice(index, 1);
      second.splice(index, 1);
    }
  }

  /** First touches are told to both bodies, and what is hit hard enough wakes up. */
  private tellTouches(): void {
    const { contacts, touch, collisionMatrix, collisionMatrixPrevious } = this;
    for (let index = 0; index < contacts.length; index++) {
      const contact = contacts[index]!;
      const { bi, bj } = contact;
      if (isWoken(bi, bj)) bi.wakeUpAfterNarrowphase = true;
      if (isWoken(bj, bi)) bj.wakeUpAfterNarrowphase = true;
      collisionMatrix.set(bi, bj, true);
      if (collisionMatrixPrevious.get(bi, bj)) continue;
      touch.contact = contact;
      touch.body = bj;
      bi.dispatchEvent(touch);
      touch.body = bi;
      bj.dispatchEvent(touch);
    }
    for (const body of this.movers) if (body.wakeUpAfterNarrowphase) body.wakeUp();
  }

  private solve(dt: number): void {
    const { solver, contacts, frictionEquations, constraints } = this;
    for (let index = 0; index < frictionEquations.length; index++) {
      solver.addEquation(frictionEquations[index]!);
    }
    emptyList(frictionEquations);
    for (let index = 0; index < contacts.length; index++) solver.addEquation(contacts[index]!);
    for (const link of constraints) {
      link.update();
      for (const equation of link.equations) solver.addEquation(equation as Equation);
    }
    solver.solve(dt, this);
    brakeRolling(contacts, dt);
    emptyList(solver.equations);
  }
}

/** Whether a sleeping body is touched by one that moves. */
export function isWoken(sleeper: Body, other: Body): boolean {
  if (sleeper.sleepState !== Body.SLEEPING || sleeper.type !== Body.DYNAMIC || !sleeper.allowSleep) return false;
  if (other.sleepState !== Body.AWAKE || other.type === Body.STATIC) return false;
  const speed = other.velocity.lengthSquared() + other.angularVelocity.lengthSquared();
  return speed >= 2 * other.sleepSpeedLimit ** 2;
}

function damp(bodies: readonly Body[], dt: number): void {
  // Hardly ever do two neighbours in the list differ in this.
  let linear = Number.NaN;
  let angular = Number.NaN;
  let slows = 1;
  let calms = 1;
  for (let index = 0; index < bodies.length; index++) {
    const { type, sleepState, linearDamping, angularDamping, velocity, angularVelocity } = bodies[index]!;
    if (type !== Body.DYNAMIC || sleepState === Body.SLEEPING) continue;
    if (linearDamping !== linear) {
      linear = linearDamping;
      slows = (1 - linear) ** dt;
    }
    if (angularDamping !== angular) {
      angular = angularDamping;
      calms = (1 - angular) ** dt;
    }
    velocity.scale(slows, velocity);
    angularVelocity.scale(calms, angularVelocity);
  }
}
