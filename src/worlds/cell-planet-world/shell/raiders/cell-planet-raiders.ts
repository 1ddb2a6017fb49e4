import { type Object3D, Vector3 } from 'three';
import { pushBounded } from '../../../../math/lists';
import { isPositive } from '../../../../math/scalars';
import { areCloserThan, type Point3 } from '../../../../math/vectors';
import { levelHeading } from '../../surface/arcs';
import { isInSafeZone } from '../../surface/safe-zone';
import { nearestContact } from '../../surface/shot-target';
import type { EventFields, WorldEvent } from '../../surface/world-event';
import type { BlastOptions } from '../combat/blasts';
import { type FrontierOptions, firstRegions, MOST_REGIONS } from '../frontier/home-region';
import type { LivingPlanet } from '../living-planet';
import { InfectedRaider } from './infected-raider';
import { RaiderShells } from './raider-shells';
import { supportState } from './raider-support';

interface RaiderWorld extends LivingPlanet {
  blast(point: Readonly<Point3>, options: BlastOptions): unknown;
}

const EVENTS = { kept: 80, reported: 40 };
/** They aim so far above the tank's origin, m. */
const AIM_HEIGHT = 1.9;
/** What is met beyond this share of the way does not hide its end. */
const IN_SIGHT = 0.995;
/** Cosine of the steepest slope that they drive on, about 32°. */
const STEEPEST = 0.85;
/** m kept from any other tank. */
const KEEP_AWAY = 9;
/** Three feelers side by side, m. */
const FEELERS = { lanes: [0, -2.8, 2.8], height: 1.8, ahead: 4 };
/** m: a farther place is asked about as a way to drive. */
const ONE_STEP = 1;
const MOVER = { kind: 'guard', probeIgnores: new Set<string>() };

const aim = new Vector3();
const point = new Vector3();
const slope = new Vector3();
const ahead = new Vector3();
const side = new Vector3();
const start = new Vector3();
const end = new Vector3();
const laneStart = new Vector3();
const laneEnd = new Vector3();

/** The infected tanks, one in each region, and their shells. */
export class CellPlanetRaiders {
  /** Living and dead. */
  readonly entities: InfectedRaider[];
  readonly shells = new RaiderShells(this);
  readonly events: WorldEvent[] = [];
  /** Read once for each update. */
  readonly playerPosition = new Vector3();
  /** s */
  time = 0;
  killed = 0;

  constructor(
    readonly world: RaiderWorld,
    { limit = MOST_REGIONS, introRegion }: FrontierOptions = {},
  ) {
    if (!world.scene || !world.physics?.world || typeof world.ctx.makeEnemyTank !== 'function') {
      throw new Error('CellPlanetRaiders needs the world, its rigid-body physics and ctx.makeEnemyTank');
    }
    const regions = firstRegions(world.biogeography.regions, limit);
    this.entities = regions.map((region, index) => new InfectedRaider(this, region, index));
    if (introRegion) this.entities.push(new InfectedRaider(this, introRegion, MOST_REGIONS));
  }

  get targets(): InfectedRaider[] {
    return this.entities.filter(({ alive }) => alive);
  }

  update(dt: number): void {
    const { world, entities } = this;
    if (!world.clock.isRunning || !world.player.alive || !isPositive(dt)) return;
    world.physics.rootPosition(this.playerPosition);
    for (const raider of entities) raider.flushImpacts();
    this.time += dt;
    for (const raider of entities) raider.update(dt);
    this.shells.step(dt);
  }

  /** For drawing between two steps. */
  readonly visitMovers = (visit: (node: Object3D, velocity?: Point3) => void): void => {
    for (const { g, chassis } of this.entities) if (chassis.speed > 0) visit(g, chassis.body.velocity);
    for (const { look, v } of this.shells.list) visit(look.mesh, v);
  };

  segmentContact(from: Vector3, to: Vector3, ignore?: ReadonlySet<unknown> | null) {
    const contact = nearestContact(this.entities, from, to, ignore);
    return contact && { ...contact, entity: contact.hit };
  }

  /** Good until the next call. */
  playerAim(): Vector3 {
    return this.world.player.t.g.localToWorld(aim.set(0, AIM_HEIGHT, 0));
  }

  /** Nobody is shot at where they arrive. */
  outsideSafeStart(): boolean {
    return !isInSafeZone(this.world.physics.terrain, this.playerPosition);
  }

  lineOfSight(from: Vector3, to: Vector3): boolean {
    const { physics, props } = this.world;
    if ((physics.groundContact(from, to, 0.08)?.fraction ?? 1) <= IN_SIGHT) return false;
    return (props.contact(from, to)?.fraction ?? 1) > IN_SIGHT;
  }

  /** Whether it may drive on to a unit direction. The cheap tests come first. */
  canMove(raider: InfectedRaider, direction: Vector3): boolean {
    const { physics, props } = this.world;
    physics.surfacePoint(direction, 0, point);
    if (physics.normalTerrain(direction, slope).dot(direction) < STEEPEST) return false;
    if (comesTooNear(raider.pos, point, this.playerPosition)) return false;
    for (const other of this.entities) {
      if (other !== raider && other.alive && comesTooNear(raider.pos, point, other.pos)) return false;
    }
    const { n, forward } = raider.chassis.walker;
    // A step is a few centimetres, and shorter than the lift of the hull, which is no heading.
    const isStep = areCloserThan(point, raider.pos, ONE_STEP);
    levelHeading(isStep ? forward : ahead.subVectors(point, raider.pos), slope, ahead);
    side.crossVectors(slope, ahead);
    physics.normalTerrain(n, start).multiplyScalar(FEELERS.height).add(raider.pos);
    end.copy(point).addScaledVector(slope, FEELERS.height).addScaledVector(ahead, FEELERS.ahead);
    for (const lane of FEELERS.lanes) {
      laneStart.copy(start).addScaledVector(side, lane);
      if (props.contact(laneStart, laneEnd.copy(end).addScaledVector(side, lane))) return false;
    }
    return props.canMove(raider.pos, point, MOVER);
  }

  emit(type: string, fields: EventFields): void {
    this.world.event(pushBounded(this.events, { type, time: this.time, ...fields }, EVENTS.kept));
  }

  state({ support = false } = {}) {
    const { time, killed, entities } = this;
    return {
      time,
      alive: this.targets.length,
      killed,
      limit: entities.length,
      entities: entities.map((raider) => ({ ...raider.state(), ...(support && { support: supportState(raider) }) })),
      projectiles: this.shells.state(),
      events: this.events.slice(-EVENTS.reported),
    };
  }

  dispose(): void {
    for (const raider of this.entities) raider.dispose();
    this.shells.dispose();
  }
}

/** Whoever stands too near already may still drive away. */
function comesTooNear(from: Vector3, to: Vector3, tank: Vector3): boolean {
  return areCloserThan(to, tank, KEEP_AWAY) && to.distanceToSquared(tank) < from.distanceToSquared(tank);
}
