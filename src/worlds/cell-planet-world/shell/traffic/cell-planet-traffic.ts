/*
 * Runs the line of carriers and their spilled cargo in step with the physics. Before each step
 * preStep advances the route's clock and gives the living carriers their speeds; after it postStep
 * carries out the queued ruptures, brings the visuals up to the bodies and expires old cargo.
 * Blows can arrive in the middle of a step, so a carrier struck down only joins pendingBreaks, and
 * its body leaves the world in postStep. A rupture turns the carrier's loads into balls with
 * bodies of their own, whose contacts can strike further carriers. Everything that happens is
 * reported through event.
 */
import { Group, type Object3D, Vector3 } from 'three';
import { type CollideEvent, contactPointOn } from '../../../../engine/library';
import { pushBounded } from '../../../../math/lists';
import { clamp } from '../../../../math/scalars';
import { type Point3, toTriple } from '../../../../math/vectors';
import { listOf } from '../../../cell-creatures';
import type { BarePlanet } from '../../surface/bare-planet';
import type { CellPlanetProps } from '../../surface/colliders/cell-planet-props';
import { burstApart } from '../../surface/fragments/burst-apart';
import type { CellPlanetEffects } from '../../surface/fragments/cell-planet-effects';
import type { EventFields, WorldEvent } from '../../surface/world-event';
import { CargoBall } from './cargo-ball';
import { CarrierKit } from './carrier-kit';
import { CarrierRoute, type RouteOptions } from './carrier-route';
import { deckPlan } from './carrier-shape';
import { type PendingBreak, VesicleCarrier } from './vesicle-carrier';

interface TrafficWorld extends BarePlanet {
  /** The route rises over what these offer when the traffic is built. */
  readonly props?: CellPlanetProps;
  readonly effects?: CellPlanetEffects;
}

interface TrafficOptions extends RouteOptions {
  readonly count?: number;
  /** Carriers; `count` where absent. */
  readonly limit?: number;
  /** s */
  readonly cargoLifetime?: number;
}

const MOST_CARRIERS = 7;
const KEPT_EVENTS = 64;
const REPORTED_EVENTS = 40;
/** A predicted velocity is measured over this time, s. */
const PROBE_TIME = 0.01;

/** The carriers that circle the planet in a line, and the cargo that has fallen out of them. */
export class CellPlanetTraffic {
  readonly root = new Group();
  readonly route: CarrierRoute;
  readonly kit: CarrierKit;
  readonly entities: readonly VesicleCarrier[];
  /** In the order of release; the expired ones stay. */
  readonly cargo: CargoBall[] = [];
  /**
   * Filled by the carriers themselves when their hit points run out, emptied by postStep in the
   * same order.
   */
  readonly pendingBreaks: PendingBreak[] = [];
  readonly events: WorldEvent[] = [];
  /** The route's clock: the physics' time less that in which the traffic stood, s. */
  time = 0;
  /**
   * The physics' elapsed time at which the route's clock would have read 0; it moves on while the
   * traffic stands.
   */
  private epoch: number;
  private nextCause = 1;
  private disposed = false;
  private readonly cargoLifetime: number;

  constructor(
    private readonly world: TrafficWorld,
    { count = 6, limit = count, cargoLifetime = 45, ...route }: TrafficOptions = {},
  ) {
    const { scene, physics } = world;
    if (!scene || !physics?.world) throw new Error('CellPlanetTraffic requires a scene and a real physics world');
    const obstacles = world.props?.sources.flatMap((source) => source.colliders()) ?? [];
    // Route and kit must exist before the carriers, whose constructor reads both from this object.
    this.route = new CarrierRoute(world.terrain, obstacles, route);
    this.kit = new CarrierKit(world.ctx.quality() > 0);
    this.epoch = physics.elapsed;
    this.cargoLifetime = cargoLifetime;
    // A limit of 0 still gives one carrier, 2.9 gives two and 9 gives seven.
    this.entities = listOf(clamp(Math.floor(limit), 1, MOST_CARRIERS), (index) => new VesicleCarrier(this, index));
    this.root.name = 'cell-planet-vesicle-traffic';
    scene.add(this.root.add(...this.entities.map(({ root }) => root)));
    for (const { body } of this.entities) physics.world.addBody(body);
    physics.world.addEventListener('preStep', this.preStep);
  }

  /** The ruptured ones too; they answer no contact. */
  get targets(): readonly VesicleCarrier[] {
    return this.entities;
  }

  /** The carrier under the first wheel that stands on one. */
  get ridden(): VesicleCarrier | null {
    // Without a vehicle, or with no wheel on a carrier, the answer is null. The id comes from the
    // mark that each carrier puts on its body.
    for (const { raycastResult } of this.world.physics.vehicle?.wheelInfos ?? []) {
      if (raycastResult.body?.cellTraffic) return this.carrier(raycastResult.body.cellTraffic.id);
    }
    return null;
  }

  carrier(id: string | undefined): VesicleCarrier | null {
    return this.entities.find((carrier) => carrier.id === id) ?? null;
  }

  /**
   * Gates the clock, the ruptures, the cargo contacts and the strikes alike, so a stopped or
   * disposed traffic takes no damage.
   */
  running(): boolean {
    return !this.disposed && this.world.clock.isRunning;
  }

  event(type: string, fields: EventFields = {}): WorldEvent {
    const event = pushBounded(this.events, { type, time: this.time, ...fields }, KEPT_EVENTS);
    this.world.event(event);
    return event;
  }

  /** Where a living carrier will be in so many seconds. */
  predict(carrierId: string, dt = 0) {
    const carrier = this.carrier(carrierId);
    if (!carrier?.alive) return null;
    // A negative dt counts as 0: the past is not predicted.
    const time = this.time + Math.max(0, dt);
    const { position, normal, forward, quaternion } = this.route.poseAt(carrier.routePhase(time));
    // Both calls of poseAt get a fresh pose of their own, so the subtraction below can overwrite
    // this one and leave the returned position alone.
    const next = this.route.poseAt(carrier.routePhase(time + PROBE_TIME)).position;
    const velocity = next.sub(position).divideScalar(PROBE_TIME);
    return { id: carrier.id, position, normal, forward, quaternion, velocity, deck: deckPlan() };
  }

  /** Before the physics step. */
  update(): void {
    for (const carrier of this.entities) carrier.sync();
  }

  /** Inside the physics step, whose clock has gone on already. */
  readonly preStep = (): void => {
    const { elapsed, fixedDt } = this.world.physics;
    const isMoving = this.running();
    // Built at 100 s, the clock reads 3 at 103. If it then stands until 110, the epoch has moved
    // to 107, and at 111 the clock reads 4: the carriers go on from where they stopped instead of
    // leaping ahead.
    if (isMoving) this.time = Math.max(this.time, elapsed - this.epoch);
    else this.epoch = elapsed - this.time;
    for (const carrier of this.entities) {
      // The others are halted at every step, because a kinematic body would keep drifting with the
      // last speed it was given.
      if (isMoving && carrier.alive) carrier.drive(fixedDt);
      else carrier.halt();
    }
  };

  /** After the physics step: only now may bodies come and go. */
  postStep(): void {
    if (!this.running()) return;
    // Ruptures come before the update, so the balls they release are already in the list and get
    // their first follow below.
    while (this.pendingBreaks.length > 0) this.rupture(this.pendingBreaks.shift()!);
    this.update();
    for (const ball of this.cargo) {
      if (!ball.active) continue;
      ball.follow(this.time);
      // The ball is only marked inactive and stays in the list, so dropping it does not disturb
      // this loop.
      if (ball.age > this.cargoLifetime) this.dropCargo(ball);
    }
  }

  /** For the frames between two steps. */
  readonly visitMovers = (visit: (node: Object3D, velocity: Point3) => void): void => {
    for (const { alive, root, body } of this.entities) if (alive) visit(root, body.velocity);
    for (const { active, group, body } of this.cargo) if (active) visit(group, body.velocity);
  };

  state() {
    const moving = this.entities.filter(({ alive }) => alive).length;
    return {
      time: this.time,
      clockSource: 'physics.elapsed',
      route: this.route.state(),
      entities: this.entities.map((carrier) => carrier.state()),
      cargo: this.cargo.map((ball) => ball.state()),
      counts: {
        moving,
        ruptured: this.entities.length - moving,
        physicalCargo: this.cargo.filter(({ active }) => active).length,
        maximumCarriers: MOST_CARRIERS,
        maximumCargo: 2 * MOST_CARRIERS,
      },
      events: this.events.slice(-REPORTED_EVENTS),
    };
  }

  dispose(): void {
    if (this.disposed) return;
    const { world } = this.world.physics;
    // Set before the clean-up, so that running is false from here on and a second call returns at
    // once.
    this.disposed = true;
    world.removeEventListener('preStep', this.preStep);
    // A ruptured carrier's body has left the world already; one that is still waiting in the queue
    // has not.
    for (const { body, phase } of this.entities) if (phase !== 'ruptured') world.removeBody(body);
    for (const ball of this.cargo) if (ball.active) this.dropCargo(ball);
    this.pendingBreaks.length = 0;
    this.root.removeFromParent();
    // Last, since carriers and balls draw with the kit's geometries and materials until they are
    // out of the scene.
    this.kit.dispose();
  }

  private rupture({ carrier, point, blow: { direction, ...causes } }: PendingBreak): void {
    const { id, root, look, cargoIds } = carrier;
    // The carrier stopped syncing when it was struck down, so its root is brought to where the
    // step left the body. The balls and the fragments start from that place.
    carrier.followBody();
    this.world.physics.world.removeBody(carrier.body);
    // First, or the balls would be among the fragments.
    this.release(carrier);
    const { effects } = this.world;
    const skins = [look.softShell, look.hull, look.deck];
    // Without effects the carrier just vanishes, and the event says null for the fragments.
    const fragments = effects ? burstApart(effects, root, skins, { owner: id, origin: point, direction }) : null;
    // The root stays in the scene, hidden; the cargo groups have left it by now and remain
    // visible.
    root.visible = false;
    carrier.phase = 'ruptured';
    this.event('traffic-ruptured', { id, position: toTriple(point), cargoIds: [...cargoIds], ...causes, fragments });
  }

  private release(carrier: VesicleCarrier): void {
    const { physics, terrain } = this.world;
    // The place is 0 or 1 and picks the id, the group and the side to which the ball is thrown.
    for (const place of carrier.cargoIds.keys()) {
      const ball = new CargoBall(carrier, place, this.time, {
        material: this.kit.cargoMaterial,
        center: terrain.center,
      });
      // Attaching keeps the group where it is in the world while its parent changes. From then on
      // the ball writes its body's world position straight into the group, so this root must stay
      // unmoved and unturned.
      this.root.attach(ball.group);
      ball.body.addEventListener('collide', this.cargoContact);
      physics.world.addBody(ball.body);
      this.cargo.push(ball);
    }
  }

  private readonly cargoContact = ({ target, body: other, contact }: CollideEvent): void => {
    const ball = this.cargo.find(({ body }) => body === target);
    if (!ball?.active || !this.running()) return;
    const { id: cargoId, sourcePodId } = ball;
    const impactSpeed = Math.abs(contact.getImpactVelocityAlongNormal());
    const point = contactPointOn(contact.bi, contact, new Vector3());
    // A body without the traffic mark gives an undefined id, which matches no carrier.
    const carrier = this.carrier(other.cellTraffic?.id);
    if (carrier?.alive) {
      // At 10 m/s this is 12 + 12 * 5 = 72, so a fresh carrier with 124 hit points survives one
      // such blow. From about 14.4 m/s a single ball is enough.
      const damage = ball.blowOn(other, impactSpeed, this.time);
      if (damage === 0) return;
      const causeId = `cargo-impact-${this.nextCause++}`;
      const blow = { hitTargetId: carrier.id, damage, contactPoint: toTriple(point), impactSpeed, causeId };
      // Reported before the strike, so this event precedes the hit it causes; both carry the same
      // causeId.
      this.event('traffic-cargo-impact', { cargoId, sourcePodId, ...blow });
      carrier.strike(damage, point, { cause: 'cargo-impact', causeId, sourceCargoId: cargoId });
    } else if (!ball.landed && this.world.physics.isTerrainBody(other)) {
      // Only the first touch of the ground is reported, however often the ball bounces.
      ball.landed = true;
      this.event('traffic-cargo-landed', { cargoId, sourcePodId, position: toTriple(point), impactSpeed });
    }
  };

  /**
   * Serves both the end of a ball's lifetime and dispose. The group's geometry and materials
   * belong to the kit and are not freed here.
   */
  private dropCargo(ball: CargoBall): void {
    ball.active = false;
    ball.body.removeEventListener('collide', this.cargoContact);
    this.world.physics.world.removeBody(ball.body);
    ball.group.removeFromParent();
    this.event('traffic-cargo-expired', { cargoId: ball.id, sourcePodId: ball.sourcePodId });
  }
}
