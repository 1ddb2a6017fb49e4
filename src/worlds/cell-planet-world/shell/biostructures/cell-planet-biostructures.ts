import { Group, Mesh } from 'three';
import { pushBounded } from '../../../../math/lists';
import { isPositive } from '../../../../math/scalars';
import type { ColliderDescriptor, ColliderSource } from '../../surface/colliders/collider-descriptor';
import type { EventFields, WorldEvent } from '../../surface/world-event';
import { firstRegions, MOST_REGIONS } from '../frontier/home-region';
import type { LivingPlanet } from '../living-planet';
import { BiostructurePart } from './biostructure-part';
import { BiostructureSite } from './biostructure-site';

const EVENTS = { kept: 48, reported: 24 };

/** The landmarks of living tissue, one in each region. Only the detailed planet has room for them. */
export class CellPlanetBiostructures implements ColliderSource {
  readonly root = new Group();
  readonly quality: number;
  readonly sites: BiostructureSite[];
  /** Every part, also the broken ones. */
  readonly targets: BiostructurePart[];
  readonly events: WorldEvent[] = [];
  /** s */
  time = 0;
  /** Of the next collider. */
  serial = 0;
  private enabled: ColliderDescriptor[];

  constructor(
    readonly world: LivingPlanet,
    { limit = MOST_REGIONS } = {},
  ) {
    if (!world.scene || !world.biogeography?.regions) throw new Error('Biostructures require scene and biogeography');
    this.quality = world.ctx.quality();
    this.root.name = 'cell-planet-biostructures';
    this.sites = firstRegions(world.biogeography.regions, limit).map((region) => new BiostructureSite(world, region));
    this.targets = this.sites.flatMap((site) => {
      this.root.add(site.root);
      return site.family
        .plan()
        .map((plan, index) => new BiostructurePart(this, site, `${site.id}-part-${index}`, plan));
    });
    this.enabled = this.targets.flatMap(({ descriptors }) => descriptors);
    world.scene.add(this.root);
  }

  colliders(): readonly ColliderDescriptor[] {
    return this.enabled;
  }

  /** Their bodies go at once, or the fragments would be born inside them. */
  withdraw(descriptors: readonly ColliderDescriptor[]): void {
    for (const descriptor of descriptors) descriptor.enabled = false;
    this.enabled = this.enabled.filter(({ enabled }) => enabled);
    this.world.props.sync();
  }

  update(dt: number): void {
    if (!this.world.clock.isRunning || !isPositive(dt)) return;
    this.time += dt;
    for (const part of this.targets) part.update(dt);
  }

  event(type: string, extra: EventFields): void {
    this.world.event(pushBounded(this.events, { type, time: this.time, ...extra }, EVENTS.kept));
  }

  state() {
    const { time, targets } = this;
    const meshes = this.meshes();
    const corners = meshes.reduce(
      (sum, { geometry }) => sum + (geometry.index ?? geometry.getAttribute('position')).count,
      0,
    );
    const partsOf = (site: BiostructureSite) => targets.filter((part) => part.site === site).map(({ id }) => id);
    return {
      time,
      sites: this.sites.map((site) => ({ ...site.state(), targets: partsOf(site) })),
      targets: targets.map((part) => part.state()),
      colliders: { total: this.serial, enabled: this.enabled.length },
      budget: { meshes: meshes.length, triangles: corners / 3, physicsBodiesCreated: 0, lights: 0 },
      events: this.events.slice(-EVENTS.reported),
    };
  }

  dispose(): void {
    this.withdraw(this.enabled);
    this.root.removeFromParent();
    for (const { geometry, material } of this.meshes())
      for (const owned of [geometry, material].flat()) owned.dispose();
  }

  private meshes(): Mesh[] {
    return this.targets.flatMap(({ root }) => root.children.filter((node) => node instanceof Mesh));
  }
}
