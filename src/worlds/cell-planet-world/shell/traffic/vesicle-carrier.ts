/*
 * Joins one carrier's physics body, look and hit points, and makes it a target for shots. The body
 * leads: drive gives it the speeds that take it along the route, and sync copies the resulting
 * pose to the visible root and to pos. Queries about aim and contact sync first, so they answer
 * for the current clock. Strikes lower the hit points, and the last one moves the phase from
 * moving to rupturing and queues a break; the manager carries that out after the physics step and
 * sets the final phase.
 */
import { Body, Vec3 } from 'cannon-es';
import { type Group, type Mesh, Vector3 } from 'three';
import { MarkedBody } from '../../../../engine/library';
import { turned } from '../../../../math/attitude';
import { FORWARD, UP } from '../../../../math/axes';
import { isPositive } from '../../../../math/scalars';
import { segmentWithinRadius } from '../../../../math/segments';
import { copyPoint, copyRotation, type Point3, type Triple, toQuadruple, toTriple } from '../../../../math/vectors';
import { meshContact } from '../../surface/mesh-contact';
import { PoseMotion } from '../../surface/pose-motion';
import type { HitDetails, ShotTarget, TargetContact } from '../../surface/shot-target';
import { CarrierLook } from './carrier-look';
import { emptyCarrierPose } from './carrier-route';
import { DECK_THICKNESS, DECK_Y, deckPlan, HULL_RADII, HULL_Y } from './carrier-shape';
import type { CellPlanetTraffic } from './cell-planet-traffic';

/** Why a carrier was hurt. */
interface CarrierBlow {
  readonly cause: string;
  readonly causeId: string | null;
  readonly sourceCargoId: string | null;
  readonly direction?: Readonly<Point3>;
}

/** A carrier whose last hit point is gone. */
export interface PendingBreak {
  readonly carrier: VesicleCarrier;
  readonly point: Vector3;
  readonly blow: CarrierBlow;
}

const CARRIER_HP = 124;
/** s */
const FLASH = 0.3;
/** `pos` lies so far under the deck, m. */
const MIDDLE_DEPTH = 4;
const FULL_TURN = 2 * Math.PI;

/**
 * Scratch objects shared by all carriers. Their contents hold only until the next carrier uses
 * them, so they are filled and read within one call.
 */
const target = emptyCarrierPose();
const motion = new PoseMotion();

/** A cargo vesicle with a deck that a tank can ride. */
export class VesicleCarrier implements ShotTarget {
  readonly id: string;
  readonly kind = 'vesicle-carrier';
  readonly label = 'ГРУЗОВАЯ ВЕЗИКУЛА';
  readonly maxHp = CARRIER_HP;
  readonly radius = 15.1;
  readonly pos = new Vector3();
  readonly body: Body;
  readonly look: CarrierLook;
  readonly root: Group;
  readonly meshes: readonly Mesh[];
  readonly cargoIds: readonly string[];
  /**
   * Stays between 0 and maxHp, since a strike takes no more than is left.
   */
  hp = CARRIER_HP;
  phase: 'moving' | 'rupturing' | 'ruptured' = 'moving';
  flash = 0;
  lastHit: { time: number; damage: number; position: Triple; cause: string; causeId: string | null } | null = null;
  /**
   * NaN equals no time, so the first sync always poses the carrier, even at time 0.
   */
  private posedAt = Number.NaN;

  constructor(
    private readonly manager: CellPlanetTraffic,
    readonly index: number,
  ) {
    const { kit, route } = manager;
    this.id = `vesicle-carrier-${index + 1}`;
    this.look = new CarrierLook(kit, index);
    this.root = Object.assign(this.look.root, { name: this.id });
    // The soft shell is left out, so a shot passes through it and meets the hull or the deck.
    this.meshes = [this.look.deck, this.look.hull];
    this.cargoIds = this.look.cargo.map((_, place) => `${this.id}-cargo-${place + 1}`);

    // Kinematic: contacts do not push the carrier off its route, and only the speeds set in drive
    // and halt move it.
    const body = new MarkedBody({ type: Body.KINEMATIC, mass: 0, allowSleep: false, material: kit.supportMaterial });
    body.addShape(kit.deckShape, new Vec3(0, DECK_Y, 0)).addShape(kit.hullShape, new Vec3(0, HULL_Y, 0));
    body.cellTraffic = { id: this.id };
    // The body is put straight on the route, because drive only steers from wherever the body is.
    const { position, quaternion } = route.poseAt(this.routePhase(), target);
    copyPoint(position, body.position);
    copyRotation(quaternion, body.quaternion);
    body.aabbNeedsUpdate = true;
    this.body = body;
    this.sync();
  }

  /**
   * False from the moment the last hit point goes, though the body stays in the world until the
   * rupture is carried out.
   */
  get alive(): boolean {
    return this.phase === 'moving';
  }

  routePhase(time = this.manager.time): number {
    return this.manager.route.phaseOf(this.index, time);
  }

  /** Sets the speeds with which the coming physics step ends on the route; contacts and wheels read them too. */
  drive(dt: number): void {
    const { body } = this;
    const { position, quaternion } = this.manager.route.poseAt(this.routePhase(), target);
    // Starts the shared motion at this body's own pose, with no time passed, so that nothing of
    // the previous carrier enters the speeds. As it starts from the body and not from the last
    // point on the route, a deviation is made good in the next step instead of adding up.
    motion.follow(body.position, body.quaternion, 0);
    motion.follow(position, quaternion, dt);
    copyPoint(motion.velocity, body.velocity);
    copyPoint(motion.angularVelocity, body.angularVelocity);
    this.flash = Math.max(0, this.flash - dt);
  }

  halt(): void {
    this.body.velocity.setZero();
    this.body.angularVelocity.setZero();
  }

  sync(): void {
    if (!this.alive) return;
    const { time } = this.manager;
    // Stands before the check of the time, so a hit shows even while the clock has not moved.
    this.look.glow(this.flash > 0);
    if (time === this.posedAt) return;
    this.posedAt = time;
    this.look.pose(time);
    this.followBody();
  }

  followBody(): void {
    const { body, root } = this;
    root.position.copy(body.position);
    copyRotation(body.quaternion, root.quaternion);
    // Aim, shot contacts and the release of cargo work from world matrices, which must not wait
    // for the next drawn frame.
    root.updateMatrixWorld(true);
    // Four metres down along the carrier's own up axis, so the point leans with the deck.
    turned(UP, body.quaternion, this.pos).multiplyScalar(-MIDDLE_DEPTH).add(body.position);
  }

  /** The stern of the hull. */
  aimPoint(): Vector3 {
    this.sync();
    // A point in the hull's own space, at the negative end of its long axis; the matrix is fresh
    // thanks to the sync.
    return new Vector3(0, 0, -HULL_RADII[2]).applyMatrix4(this.look.hull.matrixWorld);
  }

  segmentContact(from: Vector3, to: Vector3): TargetContact | null {
    this.sync();
    // The cheap test against a sphere round pos comes first and spares the mesh test for shots
    // that pass far off.
    if (!this.alive || !segmentWithinRadius(from, to, this.pos, this.radius + 0.2)) return null;
    const contact = meshContact(this.meshes, from, to, 'vesicle-shell');
    if (contact?.mesh === this.look.deck) contact.part = 'deck';
    return contact;
  }

  /**
   * Without a point the blow is taken to land at pos, and without a source it counts as a
   * projectile.
   */
  hit(damage: number, point?: Readonly<Point3> | null, contact?: HitDetails | null): boolean {
    const cause = contact?.source ?? 'projectile';
    return this.strike(damage, point ?? this.pos, {
      cause,
      causeId: null,
      sourceCargoId: null,
      direction: contact?.direction,
    });
  }

  /** It may come inside the physics step, so the rupture only waits in the queue. */
  strike(damage: number, point: Readonly<Point3>, blow: CarrierBlow): boolean {
    const { manager } = this;
    // Returns false where the blow had no effect: a carrier already struck down, a stopped
    // traffic, or damage that is not positive.
    if (!this.alive || !manager.running() || !isPositive(damage)) return false;
    const { cause, causeId, sourceCargoId, direction } = blow;
    // With 52 hit points left, a blow of 72 is recorded as 52 and leaves exactly 0.
    const hit = { damage: Math.min(this.hp, damage), position: toTriple(point), cause, causeId };
    this.hp -= hit.damage;
    this.flash = FLASH;
    this.lastHit = { time: manager.time, ...hit };
    manager.event('traffic-hit', { id: this.id, hp: this.hp, ...hit, sourceCargoId });
    if (this.hp > 0) return true;
    // Ends alive at once, so further blows in the same step are refused and a carrier is queued
    // only one time.
    this.phase = 'rupturing';
    // The queue is read later, when the caller may have reused its vectors, so point and direction
    // are copied.
    const kept = { ...blow, direction: direction && new Vector3().copy(direction) };
    manager.pendingBreaks.push({ carrier: this, point: new Vector3().copy(point), blow: kept });
    return true;
  }

  deckState() {
    const { position, quaternion } = this.body;
    const normal = turned(UP, quaternion, new Vector3());
    const forward = turned(FORWARD, quaternion, new Vector3());
    return {
      point: toTriple(position),
      normal: toTriple(normal),
      right: toTriple(normal.clone().cross(forward)),
      forward: toTriple(forward),
      thickness: DECK_THICKNESS,
      ...deckPlan(),
    };
  }

  /**
   * A plain snapshot; the route phase is brought into one turn even when negative, so -0.5 becomes
   * about 5.78.
   */
  state() {
    const { id, kind, hp, maxHp, alive, phase, radius, body } = this;
    const deck = this.deckState();
    return {
      ...{ id, kind, hp, maxHp, alive, phase, radius, deck },
      bodyId: body.id,
      position: toTriple(body.position),
      normal: deck.normal,
      quaternion: toQuadruple(body.quaternion),
      velocity: toTriple(body.velocity),
      angularVelocity: toTriple(body.angularVelocity),
      aimPoint: alive ? toTriple(this.aimPoint()) : null,
      routePhase: ((this.routePhase() % FULL_TURN) + FULL_TURN) % FULL_TURN,
      breathing: toTriple(this.look.softShell.scale),
      cargoIds: [...this.cargoIds],
      lastHit: this.lastHit && { ...this.lastHit },
    };
  }
}
