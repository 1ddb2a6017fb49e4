/*
 * Runs the small creatures of the planet's first regions, one of each kind in every region.
 * `update` advances only those whose home is near the tank, and `event` hands disturbances to
 * creatures, which act on them in their own next update. In return the creatures call `buildRig`
 * when they are first posed and `emit` when their behaviour changes. All rigs share one set of
 * geometries, which belongs to this class and is freed in `dispose`.
 */
import { Group, type Object3D, Vector3 } from 'three';
import { pushBounded } from '../../../../math/lists';
import { isPositive } from '../../../../math/scalars';
import { areCloserThan, toTriple } from '../../../../math/vectors';
import type { BioRegion } from '../../surface/land/bio-regions';
import type { EventFields, WorldEvent } from '../../surface/world-event';
import { firstRegions, MOST_REGIONS } from '../frontier/home-region';
import type { LivingPlanet } from '../living-planet';
import { type FaunaShapes, faunaShapes } from './fauna-bodies';
import { FaunaCreature } from './fauna-creature';
import { FAUNA_KINDS } from './fauna-kinds';
import { FaunaRig } from './fauna-rig';

const KEPT_EVENTS = 48;
/** s */
const LONGEST_STEP = 0.1;
/** m from the tank to a home within which its creature lives. */
const ACTIVE_DISTANCE = { compact: 65, plain: 190, detailed: 270 };
/** m within which a disturbance is felt. */
const FELT_WITHIN = 64;
/** Shots that are only fired startle nobody. */
const DISTURBANCES = new Set([
  'contact',
  'acid-burst',
  'organelle-broken',
  'metabolism-suppress',
  'biostructure-broken',
  'raider-impact',
  'raider-killed',
  'infection-cleared',
  'pump-burst',
  'pump-disabled',
  'traffic-ruptured',
  'traffic-cargo-impact',
  'devourer-captured',
  'devourer-breached',
  'devourer-escaped',
]);

/** The small friendly creatures. One that is far from the tank costs a distance test. */
export class CellPlanetFauna {
  readonly root = new Group();
  readonly entities: FaunaCreature[];
  readonly events: WorldEvent[] = [];
  /** s */
  time = 0;
  private readonly regions: readonly BioRegion[];
  private readonly quality: number;
  private readonly activeDistance: number;
  private readonly shapes: FaunaShapes;
  private disposed = false;

  constructor(
    readonly world: LivingPlanet,
    { limit = MOST_REGIONS } = {},
  ) {
    if (!world.scene || !world.biogeography?.regions) {
      throw new Error('CellPlanetFauna requires the actual scene and biogeography');
    }
    this.quality = world.ctx.quality();
    this.shapes = faunaShapes(this.quality);
    // A compact planet gets the shortest range, 65 m, whatever the quality.
    this.activeDistance =
      ACTIVE_DISTANCE[world.terrain.compact ? 'compact' : this.quality === 0 ? 'plain' : 'detailed'];
    this.regions = firstRegions(world.biogeography.regions, limit);
    // No rig is built here, so a creature the tank never comes near costs no meshes.
    this.entities = this.regions.flatMap((region) => FAUNA_KINDS.map((kind) => new FaunaCreature(this, region, kind)));
    this.root.name = 'cell-planet-fauna';
    world.scene.add(this.root);
  }

  update(dt: number): void {
    if (!this.running() || !isPositive(dt)) return;
    // After a hitch of 0.5 s the creatures move on by 0.1 s, and the rest is dropped instead of
    // being caught up.
    const step = Math.min(dt, LONGEST_STEP);
    this.time += step;
    for (const creature of this.entities) {
      // The distance is taken from the home, not from where the creature is now, so its own flight
      // cannot switch it off. A hidden creature stands still in time: its phase and timers go on
      // when it shows again.
      creature.show(!creature.destroyed && areCloserThan(creature.home, this.world.player.pos, this.activeDistance));
      if (creature.visible) creature.update(step);
    }
  }

  /** True when it has reached a creature. */
  event({ type, position }: WorldEvent): boolean {
    if (!DISTURBANCES.has(type) || !position || !this.running()) return false;
    // All creatures reached share this one object. It is stamped with the fauna's time, so a
    // creature that was hidden meanwhile can tell that it is stale. A later event before the
    // creature's next update replaces it.
    const stimulus = { position: new Vector3(...position), type, time: this.time };
    const reached = this.entities.filter(({ pos }) => areCloserThan(pos, stimulus.position, FELT_WITHIN));
    for (const creature of reached) creature.stimulus = stimulus;
    return reached.length > 0;
  }

  buildRig({ id, kind }: FaunaCreature): FaunaRig {
    const rig = new FaunaRig(kind, this.shapes);
    rig.root.name = id;
    this.root.add(rig.root);
    return rig;
  }

  /** For the shaders' warm-up: one of each kind. */
  sampleModels(): Object3D[] {
    // Fresh rigs that are neither in `entities` nor under the root, so they take no part in
    // updates.
    return FAUNA_KINDS.map(({ kind }) => new FaunaRig(kind, this.shapes).root);
  }

  /** For drawing between two steps. */
  readonly visitMovers = (visit: (node: Object3D) => void): void => {
    for (const { rig, visible } of this.entities) if (rig && visible) visit(rig.root);
  };

  /**
   * Keeps the event in the bounded list and passes it to the world. The extra fields are spread
   * last, so one of the same name would win over the creature's own.
   */
  emit(type: string, { id, region, kind, episode, pos }: FaunaCreature, extra?: EventFields): void {
    const event = { type, time: this.time, id, regionId: region.id, kind, episode, position: toTriple(pos), ...extra };
    this.world.event(pushBounded(this.events, event, KEPT_EVENTS));
  }

  state() {
    const { time, entities, quality, activeDistance } = this;
    // The most there could be; `total` below counts those that were really made.
    const actors = MOST_REGIONS * FAUNA_KINDS.length;
    return {
      time,
      regions: this.regions.map(({ id }) => id),
      total: entities.length,
      active: entities.filter(({ visible }) => visible).length,
      modeled: entities.filter(({ rig }) => rig).length,
      quality,
      entities: entities.map((creature) => creature.state()),
      events: [...this.events],
      limits: { regions: MOST_REGIONS, actors, activeDistance, newPhysicsBodies: 0, newColliders: 0 },
    };
  }

  dispose(): void {
    if (this.disposed) return;
    this.disposed = true;
    // The geometries are named one by one because `shapes` also holds the flag `isPlain`.
    const { sphere, lowSphere, ring, rod } = this.shapes;
    for (const { rig } of this.entities) rig?.dispose();
    for (const geometry of [sphere, lowSphere, ring, rod]) geometry.dispose();
    this.root.removeFromParent();
  }

  /**
   * Guards both `update` and `event`: a stopped clock freezes the creatures and makes them deaf to
   * disturbances.
   */
  private running(): boolean {
    return !this.disposed && this.world.clock.isRunning;
  }
}
