import type { Body, Shape } from 'cannon-es';
import { pushBounded } from '../../../math/lists';
import { type Triple, toTriple } from '../../../math/vectors';
import type { ChainInfo, GameEntity, ImpactRecord } from '../../contracts/game-entity';
import type { BodyKit } from '../../contracts/physics-host';
import { type CollideEvent, contactNormalInto, contactPointOn, strikingSpeed } from './contact-sides';

/** One impact that changed something. */
export interface ChainEvent {
  root: number;
  depth: number;
  source: string;
  target: string;
  damage: number;
  /** J */
  energy: number;
  position: Triple;
  changed: number;
  /** Objects that this chain has changed so far. */
  objects: number;
}

/** Applies an impact; false or 0 when nothing changed, true or the number of parts that broke otherwise. */
type ApplyImpact = (record: ImpactRecord) => boolean | number;

/** Whatever is absent is as in the class. */
export type ChainImpactOptions = Partial<
  Pick<
    ChainImpacts,
    | 'impact'
    | 'terrainImpact'
    | 'reward'
    | 'effect'
    | 'enabled'
    | 'maxQueue'
    | 'maxRootHits'
    | 'maxRootDamage'
    | 'maxRootEnergy'
  >
>;

interface ChainRoot {
  objects: Set<GameEntity | Body>;
  time: number;
  hits: number;
  damage: number;
  energy: number;
}

const LIGHTEST = 25; // kg
const SLOWEST = 2.8; // m/s
const WEAKEST = 900; // J
const DEEPEST = 5;
const PAIR_COOLDOWN = 0.65; // s
export const ENERGY_PER_DAMAGE = 1800; // J
export const MOST_DAMAGE = 100;
const ROOT_LIFETIME = 20; // s
const MOST_ROOTS = 32;
const KEPT_EVENTS = 24;

const point = { x: 0, y: 0, z: 0 };
const normal = { x: 0, y: 0, z: 0 };

/**
 * Destruction that carries itself on: turns the collisions of heavy bodies into damage to whatever they hit, and
 * remembers which first cause they descend from. What the physics step reports is only noted in it and applied after.
 */
export class ChainImpacts {
  time = 0;
  /** The newest chain's number. */
  serial = 0;
  readonly watched = new Set<Body>();
  readonly queue: ImpactRecord[] = [];
  /** When a pair of bodies last made an impact. */
  readonly cooldowns = new Map<number, number>();
  /** Oldest first. */
  readonly roots = new Map<number, ChainRoot>();
  readonly log: ChainEvent[] = [];
  dropped = 0;
  invalid = 0;
  limited = 0;

  readonly impact: ApplyImpact = () => false;
  /** Without it the ground takes no notice. */
  readonly terrainImpact?: ApplyImpact;
  /** Another object has joined a chain: how many there are, at most 5. */
  readonly reward: (count: number, event: ChainEvent) => void = () => {};
  readonly effect: (record: ImpactRecord) => void = () => {};
  readonly enabled: () => boolean = () => true;
  readonly maxQueue: number = 24;
  readonly maxRootHits: number = 24;
  readonly maxRootDamage: number = 600;
  readonly maxRootEnergy: number = 2e6; // J

  constructor(
    readonly physics: Pick<BodyKit, 'world' | 'ground' | 'tank' | 'isTerrainBody'>,
    options: ChainImpactOptions = {},
  ) {
    Object.assign(this, options);
  }

  /** A fresh chain. */
  root(): number {
    return ++this.serial;
  }

  isTerrain(body: Body): boolean {
    return this.physics.isTerrainBody?.(body) ?? body === this.physics.ground;
  }

  /** From now on the body's hard collisions count; those of a light one never do. */
  watch(body: Body | undefined, { root, depth, source }: ChainInfo = { depth: 0, source: 'ОБЛОМОК' }): void {
    if (!body || this.watched.has(body) || !Number.isFinite(body.mass) || body.mass < LIGHTEST) return;
    body.chainRoot = root;
    body.chainDepth = depth;
    body.chainSource = source;
    body.addEventListener('collide', this.note);
    this.watched.add(body);
  }

  /** Applies what the physics step has brought. */
  update(dt: number): void {
    this.time += dt;
    for (const body of this.watched) if (body.world !== this.physics.world) this.unwatch(body);
    for (const [pair, time] of this.cooldowns) if (this.time - time > 2) this.cooldowns.delete(pair);
    // Impacts may raise no new ones: those come from the next physics step.
    for (const record of this.queue) this.apply(record);
    this.queue.length = 0;
    for (const [root, { time }] of this.roots) {
      if (this.time - time > ROOT_LIFETIME || this.roots.size > MOST_ROOTS) this.roots.delete(root);
    }
  }

  state() {
    const { maxRootHits: hits, maxRootDamage: damage, maxRootEnergy: energy, dropped, invalid, limited } = this;
    return {
      watched: this.watched.size,
      queued: this.queue.length,
      queueLimit: this.maxQueue,
      dropped,
      invalid,
      limited,
      roots: this.roots.size,
      rootLimits: { hits, damage, energy },
      events: this.log.map((event) => ({ ...event })),
    };
  }

  unwatch(body: Body): void {
    body.removeEventListener('collide', this.note);
    this.watched.delete(body);
  }

  /** Runs inside the physics step, so it only writes down. */
  private readonly note = ({ target: striker, body: target, contact }: CollideEvent): void => {
    if (!contact?.enabled || !target || !this.enabled() || (striker.chainDepth ?? 0) >= DEEPEST) return;
    if (this.queue.length >= this.maxQueue) {
      this.dropped++;
      return;
    }
    const isTerrain = this.isTerrain(target);
    if (isTerrain ? !this.terrainImpact : target !== this.physics.tank && !target.gameEntity) return;

    // Whoever drives over fallen logs is not struck by them.
    const isDriver = target === this.physics.tank;
    const speed = isDriver ? strikingSpeed(striker, contact) : Math.abs(contact.getImpactVelocityAlongNormal());
    const mass = striker.impactMass || striker.mass;
    const targetMass = target.mass > 0 ? target.mass : (target.crushMass ?? 0);
    const scale = striker.impactScale ?? 1;
    // A target that stands fast takes the whole energy.
    const movedMass = targetMass > 0 ? (mass * targetMass) / (mass + targetMass) : mass;
    const energy = 0.5 * movedMass * speed * speed;
    if (!Number.isFinite(energy) || !Number.isFinite(scale) || mass < LIGHTEST || targetMass < 0 || scale < 0) {
      this.invalid++;
      return;
    }
    if (speed < SLOWEST || energy < WEAKEST) return;
    const shape = this.struckShape(target, contact.bi === target ? contact.si : contact.sj, isTerrain);
    if (!shape || this.isCoolingDown(striker, target)) return;

    contactPointOn(target, contact, point);
    contactNormalInto(target, contact, normal);
    if (!Number.isFinite(point.x + point.y + point.z + normal.x + normal.y + normal.z)) {
      this.invalid++;
      return;
    }
    striker.chainRoot ??= this.root();
    this.queue.push({
      target,
      shape,
      position: toTriple(point),
      direction: toTriple(normal),
      energy,
      speed,
      mass,
      damage: Math.min(MOST_DAMAGE, energy / ENERGY_PER_DAMAGE) * Math.min(2, scale),
      root: striker.chainRoot,
      depth: striker.chainDepth ?? 0,
      source: striker.chainSource ?? 'ОБЛОМОК',
      body: striker,
    });
  };

  private struckShape(target: Body, shape: Shape | undefined, isTerrain: boolean): Shape | undefined {
    return shape ?? target.caveSurface?.shape ?? (isTerrain ? target.shapes[0] : undefined);
  }

  /** Also notes the pair, so that a bounce within the time makes no second impact. */
  private isCoolingDown(striker: Body, target: Body): boolean {
    const pair = striker.id * 2 ** 26 + target.id;
    if (this.time - (this.cooldowns.get(pair) ?? Number.NEGATIVE_INFINITY) < PAIR_COOLDOWN) return true;
    this.cooldowns.set(pair, this.time);
    return false;
  }

  private apply(record: ImpactRecord): void {
    const { world } = this.physics;
    if (!this.enabled() || record.body.world !== world || record.target.world !== world) return;
    const chain = this.chainOf(record.root ?? 0);
    if (chain.hits >= this.maxRootHits || chain.damage >= this.maxRootDamage || chain.energy >= this.maxRootEnergy) {
      this.limited++;
      return;
    }
    record.energy = Math.min(record.energy, this.maxRootEnergy - chain.energy);
    record.damage = Math.min(
      record.damage,
      this.maxRootDamage - chain.damage,
      (record.energy / ENERGY_PER_DAMAGE) * Math.min(2, record.body.impactScale ?? 1),
    );
    if (!(record.damage > 0 && Number.isFinite(record.damage))) {
      this.invalid++;
      return;
    }
    chain.time = this.time;
    chain.hits++;
    chain.damage += record.damage;
    chain.energy += record.energy;

    const changed = Number(this.isTerrain(record.target) ? this.terrainImpact?.(record) : this.impact(record));
    this.effect(record);
    if (changed) this.credit(chain, record, changed);
  }

  private chainOf(root: number): ChainRoot {
    let chain = this.roots.get(root);
    if (!chain) {
      chain = { objects: new Set(), time: this.time, hits: 0, damage: 0, energy: 0 };
      this.roots.set(root, chain);
    }
    return chain;
  }

  private credit({ objects }: ChainRoot, record: ImpactRecord, changed: number): void {
    const entity = record.target.gameEntity;
    const known = objects.size;
    objects.add(entity ?? record.target);
    const event: ChainEvent = {
      root: record.root ?? 0,
      depth: record.depth,
      source: record.source,
      target: entity?.name ?? entity?.kind ?? 'ТАНК',
      damage: record.damage,
      energy: Math.round(record.energy),
      position: [...record.position],
      changed,
      objects: objects.size,
    };
    pushBounded(this.log, event, KEPT_EVENTS);
    if (objects.size > known && objects.size >= 2) this.reward(Math.min(objects.size, 5), event);
  }
}
