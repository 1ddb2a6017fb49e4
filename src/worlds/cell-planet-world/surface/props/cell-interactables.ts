/*
 * Gathers props by id from the arts, adopted roots, membrane seams and flow vesicles, and looks
 * them up through one list of bounding spheres. Hits are only queued when they arrive. An update
 * first brings the entries up to date, then applies the queue, follows or retires what is falling,
 * chooses the colliders and finally masks the destroyed again. Queries by point or segment first
 * register the lazy entries round the place, then search the spheres.
 */
import { Mesh, type Object3D, Vector3 } from 'three';
import { emptyList, pushBounded } from '../../../../math/lists';
import { isPositive } from '../../../../math/scalars';
import { cellKey } from '../../../../math/space-cells';
import type { Point3 } from '../../../../math/vectors';
import type { BarePlanet } from '../bare-planet';
import type { CellPlanetProps } from '../colliders/cell-planet-props';
import type { ColliderDescriptor, ColliderSource } from '../colliders/collider-descriptor';
import type { CellPlanetEffects } from '../fragments/cell-planet-effects';
import { type ContactHit, nearestContact } from '../shot-target';
import type { EventFields, WorldEvent } from '../world-event';
import { AdoptedRoot, type AdoptOptions } from './adopted-root';
import { CellProp, type PendingHit } from './cell-prop';
import { flowEntry, followVesicle } from './flow-entries';
import { type InteractableEntry, mask } from './interactable-entry';
import { NearestColliders } from './prop-colliders';
import type { FloraArt, PropSources } from './prop-sources';
import { SphereList } from './sphere-list';

interface InteractablesWorld extends BarePlanet, PropSources {
  readonly effects: Pick<CellPlanetEffects, 'detach' | 'fracture'>;
  readonly props?: CellPlanetProps;
}

/** s between two full scans. */
const SCAN_EVERY = 0.3;
/** m: lazy flora is asked for by cells, and from a cell's middle so much farther than its corners lie. */
const DISCOVERY = { cell: 24, margin: 21 };
const SEAM = { kind: 'membrane-seam', hp: 30 };
const KEPT_EVENTS = 48;
const REPORTED_EVENTS = 20;
const SOURCES = ['art', 'globalArt', 'biogeography-seams', 'lifeMotion-flow', 'explicit-adoptRoot'];

const tank = new Vector3();
const middle = new Vector3();
/**
 * Written by discover alone. Callers pass it tank or middle and may go on using them, as sync does
 * with tank.
 */
const centre = new Vector3();

const isThere = (prop: CellProp): boolean =>
  prop.alive && (prop.falling ? prop.fallItem?.alive === true : prop.hasVisibleBinding());
/**
 * Collidable unless the entry says false outright: an undefined flag counts as yes. A falling prop
 * gives up its place among the obstacles at once.
 */
const isObstacle = (prop: CellProp): boolean => !prop.falling && prop.entry.collidable !== false && isThere(prop);

/** The registry that makes scenery destructible. Others draw the props; here they are hit, fall and get colliders. */
export class CellInteractables implements ColliderSource {
  readonly center: Readonly<Point3>;
  /** m round the tank within which props are targets and obstacles. */
  readonly radius: number;
  readonly maxBodies: number;
  readonly registry = new Map<string, CellProp>();
  /** What has fallen stays gone, whoever registers it again. */
  readonly destroyedIds = new Set<string>();
  readonly extraRoots = new Map<string, AdoptedRoot>();
  readonly spheres = new SphereList<CellProp>();
  readonly pending: PendingHit[] = [];
  readonly events: WorldEvent[] = [];
  /** The physics clock at the last update, s. */
  time: number;
  /**
   * Starts at the full interval because the constructor has already scanned.
   */
  private scanIn = SCAN_EVERY;
  private disposed = false;
  private readonly nearest: NearestColliders;
  private readonly candidates: CellProp[] = [];
  /**
   * Props whose entries are masked again at the end of each update. A prop joins once, though it
   * is marked both when it falls and when it bursts.
   */
  private readonly destroyed: CellProp[] = [];
  private readonly falling = new Set<CellProp>();
  private readonly movingRoots = new Set<AdoptedRoot>();
  private readonly vesicles: InteractableEntry[] = [];
  /** How far round each cell the lazy arts were asked, m. */
  private readonly discovered = new Map<number, number>();

  constructor(
    readonly world: InteractablesWorld,
    { radius = 90, maxBodies = 32 } = {},
  ) {
    this.center = world.terrain.center;
    this.radius = radius;
    this.maxBodies = maxBodies;
    this.time = world.physics.elapsed;
    this.nearest = new NearestColliders(maxBodies);
    this.scan();
    this.sync();
  }

  /** The props that hold a collider, nearest first. */
  get active(): readonly CellProp[] {
    return this.nearest.active;
  }

  get targets(): CellProp[] {
    return this.queryAt(this.world.physics.rootPosition(tank), this.radius);
  }

  running(): boolean {
    return !this.disposed && this.world.clock.isRunning;
  }

  register(entry: InteractableEntry): CellProp | undefined {
    if (!entry.bindings?.length) return undefined;
    let prop = this.registry.get(entry.id);
    // A virtual entry can't displace a real one, so the prop stays as it is.
    if (prop && entry.virtual && !prop.entry.virtual) return prop;
    // The prop object survives a new entry, and with it the hp, the falling state and the slot in
    // the sphere list.
    if (prop) prop.adopt(entry);
    else {
      prop = new CellProp(this, entry);
      this.registry.set(entry.id, prop);
      // A destroyed id without a prop still gets one, retired from the start, so that its bindings
      // are masked in later updates too.
      if (this.destroyedIds.has(entry.id)) {
        prop.retire();
        this.destroyed.push(prop);
      }
    }
    // The entry just taken may bring bindings that are still drawn.
    if (prop.falling || !prop.alive) mask(entry);
    return prop;
  }

  /** Every mesh under the root becomes part of one prop. */
  adoptRoot(root: Object3D, options: AdoptOptions): CellProp | undefined {
    if (!root || !options?.id) throw new Error('adoptRoot requires a stable id');
    const adopted = new AdoptedRoot(root, options);
    if (!options.refresh) {
      const former = this.extraRoots.get(options.id);
      // Without this the replaced root would still be read between scans and would fight with the
      // new one over the same prop.
      if (former) this.movingRoots.delete(former);
      this.extraRoots.set(options.id, adopted);
      if (options.moving) this.movingRoots.add(adopted);
    }
    return this.readopt(adopted);
  }

  markDestroyed(prop: CellProp): void {
    if (!this.destroyedIds.has(prop.id)) this.destroyed.push(prop);
    // This comes after the check above, which needs to know whether the id is new.
    this.destroyedIds.add(prop.id);
    this.falling.add(prop);
    mask(prop.entry);
  }

  queryAt(point: Readonly<Point3>, radius = 25): CellProp[] {
    this.discover(point, radius);
    return this.spheres.collect(point, point, radius, isThere, []);
  }

  queryTargets(from: Vector3, to: Vector3, pad = 0): CellProp[] {
    // A ball round the midpoint covers the whole segment: for a 40 m shot with a pad of 2 the
    // radius is 20 + 2 = 22.
    this.discover(middle.lerpVectors(from, to, 0.5), from.distanceTo(to) / 2 + pad);
    // Pieces move between updates, so their spheres are brought up to date before the search
    // relies on them.
    if (this.falling.size > 0) for (const prop of this.falling) prop.refresh();
    return this.spheres.collect(from, to, pad, isThere, []);
  }

  contact(from: Vector3, to: Vector3): ContactHit<CellProp> | null {
    return nearestContact(this.queryTargets(from, to), from, to);
  }

  colliders(): readonly ColliderDescriptor[] {
    return this.nearest.descriptors;
  }

  emit(type: string, data: EventFields): WorldEvent {
    const event = pushBounded(this.events, { type, time: this.time, ...data }, KEPT_EVENTS);
    this.world.event(event);
    return event;
  }

  update(dt: number): void {
    if (!this.running() || !isPositive(dt)) return;
    this.time = this.world.physics.elapsed;
    this.scanIn -= dt;
    // With steps of 0.125 s the countdown runs 0.175, 0.05, −0.075, so the third update scans. It
    // then restarts from 0.3, and the overshoot is dropped.
    if (this.scanIn <= 0) {
      this.scan();
      this.scanIn = SCAN_EVERY;
    } else {
      this.scanFlow();
      // Between scans only moving roots are read again; the others wait for the next full scan.
      for (const adopted of this.movingRoots) this.readopt(adopted);
    }
    // Hits come before the choice of colliders below, so a prop that is felled here is no longer
    // an obstacle in the same update.
    if (this.pending.length > 0) this.applyHits();
    for (const prop of this.falling) {
      if (prop.fallItem?.alive) prop.refresh();
      else {
        prop.retire();
        // Deleting the current element while a Set is being iterated doesn't disturb the rest of
        // the loop.
        this.falling.delete(prop);
      }
    }
    this.sync();
    // Their owners may have written the instances anew.
    for (const prop of this.destroyed) mask(prop.entry);
  }

  scan(): void {
    for (const art of [this.world.art, this.world.globalArt]) {
      art?.setDestroyedIds(this.destroyedIds);
      for (const entry of art?.getEntries() ?? []) this.register(entry);
    }
    for (const adopted of this.extraRoots.values()) this.readopt(adopted);
    this.scanFlow();
    this.scanSeams();
  }

  scanFlow(): void {
    const flow = this.world.lifeMotion;
    if (!flow) return;
    for (let index = 0; index < flow.flowItems.length; index++) {
      // An entry is made once per index and then moved in place, so later calls register the same
      // object.
      this.vesicles[index] ??= flowEntry(flow, index);
      const entry = this.vesicles[index]!;
      // Skipped only when its prop exists as well. A destroyed id without a prop still has to pass
      // through register to get a retired one.
      if (this.destroyedIds.has(entry.id) && this.registry.has(entry.id)) continue;
      followVesicle(entry);
      this.register(entry);
    }
  }

  scanSeams(): void {
    let count = 0;
    this.world.biogeography?.root.traverse((node) => {
      if (!(node instanceof Mesh)) return;
      // The number is the mesh's place in the traversal, so the ids hold only while the order of
      // the meshes does. Seams already adopted are read again with the other extra roots.
      const id = `membrane-seam-${count++}`;
      if (!this.extraRoots.has(id)) this.adoptRoot(node, { id, ...SEAM });
    });
  }

  /** Registers what the lazy arts have round a point. */
  discover(point: Readonly<Point3>, radius: number): void {
    const { art, globalArt } = this.world;
    if (!art?.queryEntries && !globalArt?.queryEntries) return;
    const { cell, margin } = DISCOVERY;
    // Snaps to the nearest multiple of the cell: 30 / 24 = 1.25 rounds to 1, which gives 24. The
    // point is then at most 12 m off on each axis, or 12·√3 ≈ 20.8 m in all, which the margin of
    // 21 covers.
    centre.copy(point).divideScalar(cell).round().multiplyScalar(cell);
    // Rounded up to whole cells: a radius of 90 gives 4 · 24 = 96, and the arts are asked for 96 +
    // 21 = 117 m.
    const reach = Math.ceil(radius / cell) * cell;
    const key = cellKey(centre, cell);
    // A cell that was asked at least this far is not asked again. A wider request goes through,
    // and the entries already known are passed over below.
    if ((this.discovered.get(key) ?? -1) >= reach) return;
    this.discovered.set(key, reach);
    const entriesOf = (lazy?: FloraArt) => lazy?.queryEntries?.(centre, reach + margin) ?? [];
    for (const entry of [...entriesOf(art), ...entriesOf(globalArt)]) {
      if (!this.registry.has(entry.id)) this.register(entry);
    }
  }

  /** Chooses the props that hold colliders. */
  sync(): void {
    const { candidates, nearest, radius, world } = this;
    this.discover(world.physics.rootPosition(tank), radius);
    emptyList(candidates);
    this.spheres.collect(tank, tank, radius, isObstacle, candidates);
    // A changed choice is announced by an event. If it is unchanged but includes movers, the
    // world's props are synced directly.
    if (nearest.choose(candidates, tank))
      this.emit('interactables-colliders-changed', { count: nearest.active.length });
    else if (nearest.hasMovers) world.props?.sync();
  }

  /** One standing prop of each kind, as it would fall: for `fragmentSamples`. */
  sampleModels(): Object3D[] {
    // Later pairs overwrite earlier ones in the Map, so the last standing or falling prop of a
    // kind represents it.
    const byKind = new Map(this.spheres.things.filter(isThere).map((prop) => [prop.kind, prop]));
    return [...byKind.values()].flatMap((prop) => {
      // The proxy is built lazily, so it may not exist before this call.
      prop.refresh();
      const leaves = prop.entry.bindings.filter(({ drawnOnly, isTrim }) => drawnOnly && !isTrim);
      return [
        prop.proxy!,
        ...leaves.map(({ mesh, geometry, material }) => new Mesh(geometry ?? mesh.geometry, material ?? mesh.material)),
      ];
    });
  }

  state() {
    return {
      time: this.time,
      registered: this.registry.size,
      activeColliders: this.active.length,
      maxActiveColliders: this.maxBodies,
      destroyedIds: [...this.destroyedIds],
      sources: [...SOURCES],
      entities: [...this.falling, ...this.active].map((prop) => prop.state()),
      events: this.events.slice(-REPORTED_EVENTS),
    };
  }

  dispose(): void {
    if (this.disposed) return;
    // Set first: from here on running is false, and props turn down new hits.
    this.disposed = true;
    for (const prop of this.registry.values()) prop.retire();
    this.nearest.choose([], tank);
    this.emit('interactables-colliders-changed', { count: 0 });
    for (const kept of [this.registry, this.extraRoots, this.movingRoots, this.falling]) kept.clear();
  }

  private readopt(adopted: AdoptedRoot): CellProp | undefined {
    const entry = adopted.read();
    return entry && this.register(entry);
  }

  private applyHits(): void {
    // The splice empties the queue before the first hit is handled, so a hit queued meanwhile
    // waits for the next update.
    for (const { entity: prop, damage, point, direction } of this.pending.splice(0)) {
      // A piece that has faded, or has made room for a newer one, can't burst any more.
      if (!prop.alive || (prop.falling && !prop.fallItem?.alive)) continue;
      // Hits in one batch add up in order. A seam with 30 hp that takes 20 and 20 goes to 10, then
      // 0 and falls; a third hit in the batch already counts against the fallen piece.
      prop.hp = Math.max(0, prop.hp - damage);
      if (prop.hp > 0) continue;
      if (prop.falling) prop.shatter(point, direction);
      else prop.fall(point, direction);
    }
  }
}
