import { Vector3 } from 'three';
import { isPositive } from '../../../../math/scalars';
import { type Point3, toTriple } from '../../../../math/vectors';
import { emptyFrame } from '../../../planet-trajectory';
import { CellPlanetEnemies } from '../../surface/encounters/cell-planet-enemies';
import type { EncounterOptions } from '../../surface/encounters/encounter-options';
import type { EventFields, WorldEvent } from '../../surface/world-event';
import type { LivingPlanet } from '../living-planet';
import type { CellPlanetRaiders } from '../raiders/cell-planet-raiders';
import type { InfectedRaider } from '../raiders/infected-raider';
import { type ActivityRemaining, ActivitySite } from './activity-site';
import { type ActivitySummary, summarise } from './activity-summary';
import { FrontierKit } from './frontier-look';
import {
  ACTIVITY_PADS,
  APPROACH_ID,
  ARRIVAL_ID,
  type FrontierOptions,
  firstRegions,
  MOST_REGIONS,
} from './home-region';
import type { InfectionCore } from './infection-core';
import { harvestAt, RECEPTOR, type ReceptorOutcome, refusal, repairAt } from './receptor-actions';

export interface FrontierWorld extends LivingPlanet {
  readonly raiders: CellPlanetRaiders;
}

/** m from a region's centre within which its site wakes, and is shown. */
const SITE_REACH = 190;
const SHOWN_WITHIN = 550;
/** Another site takes over as the goal when it is so many times nearer. */
const MUCH_NEARER = 1.5;
const PRIZES = {
  won: { points: 220, atp: 3 },
  defended: { points: 350, atp: 3 },
  dnaLost: { points: 120, atp: 1 },
};
/** Degrees off the nose within which a place is ahead, and beyond which it is behind. */
const BEARING = { ahead: 18, behind: 135 };

const frame = emptyFrame();
const offset = new Vector3();

/** The sites that can be won back: what holds them, what they pay, and which one the player is led to. */
export class FrontierActivities {
  readonly kit: FrontierKit;
  readonly sites: ActivitySite[];
  /** The clots, also the broken ones. */
  readonly targets: InfectionCore[];
  /** The waves of the defended sites. */
  readonly enemies: CellPlanetEnemies;
  private trackedRegionId: string | null = null;
  /** Where the player is led while he has chosen no site himself. */
  private next: ActivitySite | null = null;
  /** s */
  time = 0;

  /** `encounters` ties the waves to the world; their pores and their pauses are the frontier's own. */
  constructor(
    readonly world: FrontierWorld,
    encounters: EncounterOptions,
    { limit = MOST_REGIONS, introRegion }: FrontierOptions = {},
  ) {
    const regions = [...(introRegion ? [introRegion] : []), ...firstRegions(world.biogeography.regions, limit)];
    this.kit = new FrontierKit(world.scene, world.terrain);
    this.sites = regions.map((region, index) => new ActivitySite(this, region, index));
    this.targets = this.sites.flatMap(({ infection }) => infection ?? []);
    this.enemies = new CellPlanetEnemies({
      ...encounters,
      locations: { waves: this.sites.flatMap(({ wave }) => wave ?? []) },
      freezeDistant: true,
      paused: () => !this.canAct(),
      damageDna: (amount, poreId, source) => this.damageDna(amount, poreId, source),
    });
  }

  canAct(): boolean {
    return this.world.clock.isRunning && this.world.player.alive;
  }

  update(dt: number): void {
    if (!this.canAct() || !isPositive(dt)) return;
    const { world } = this;
    this.time += dt;
    this.enemies.update(dt);
    for (const site of this.sites) {
      if (site.destroyed) continue;
      const distance = world.player.pos.distanceTo(site.region.position);
      if (!site.active && distance < SITE_REACH) {
        site.active = true;
        this.emit('activity-activated', site, { position: toTriple(site.position) });
      }
      if (site.active && !site.cleared && this.isBeaten(site)) this.clear(site);
      site.group.visible = distance < SHOWN_WITHIN || world.atlas.active;
      site.look.show(site, this.time);
      site.infection?.update(dt);
    }
  }

  event({ type, regionId }: WorldEvent): void {
    const site = type === 'fauna-returned' ? this.siteOf(String(regionId)) : undefined;
    if (site) site.faunaRestored = true;
  }

  damageDna(amount: number, poreId: string, source: string): void {
    const site = this.sites.find((other) => other.poreId === poreId);
    if (!site || site.destroyed || site.cleared || !this.canAct()) return;
    const damage = amount > 0 ? Math.min(site.dna, amount) : 0;
    site.dna -= damage;
    site.hits++;
    this.emit('frontier-dna-hit', site, { source, damage, hp: site.dna });
  }

  /** Where receptors, clots and pores stand. */
  pads(): Vector3[] {
    const { u, v } = ACTIVITY_PADS.threat;
    return this.sites.flatMap(({ kind, position, region }) =>
      kind === 'patrol' ? [position] : [position, region.point(u, v)],
    );
  }

  siteOf(regionId: string | null): ActivitySite | undefined {
    return this.sites.find((site) => site.regionId === regionId);
  }

  /** Living or not. */
  raiders(site: ActivitySite): InfectedRaider[] {
    return this.world.raiders.entities.filter(({ region }) => region.id === site.regionId);
  }

  /** The living members of its wave. */
  actors(site: ActivitySite) {
    return this.enemies.entities.filter(({ alive, wave }) => alive && wave.id === site.wave?.id);
  }

  remaining(site: ActivitySite): ActivityRemaining {
    const tanks = this.raiders(site).filter(({ alive }) => alive).length;
    return { tanks, actors: this.actors(site).length, infected: site.infection?.alive ?? false };
  }

  /** By the distance of its receptor, among those that stand. */
  nearest(point: Readonly<Point3> = this.world.player.pos, accepts?: (site: ActivitySite) => boolean) {
    let nearest: { site: ActivitySite; distance: number } | null = null;
    for (const site of this.sites) {
      if (site.destroyed || (accepts && !accepts(site))) continue;
      const distance = site.position.distanceTo(point);
      if (!nearest || distance < nearest.distance) nearest = { site, distance };
    }
    return nearest;
  }

  /** Leads the player to that site until it has nothing more to give; with null, to whatever is next. */
  track(regionId: string | null): boolean {
    const site = this.siteOf(regionId === ARRIVAL_ID ? APPROACH_ID : regionId);
    if (site || regionId === null) this.trackedRegionId = site?.regionId ?? null;
    return site !== undefined;
  }

  /** As the atlas lists it. */
  get trackedPlace(): string | null {
    const id = this.tracked?.regionId ?? null;
    return id === APPROACH_ID ? ARRIVAL_ID : id;
  }

  directionTo(point: Readonly<Point3>): '↑' | '↶' | '→' | '←' {
    const { right, forward } = this.world.tank.frame(frame);
    offset.subVectors(point, this.world.player.pos);
    // The frame's `right` is the driver's left.
    const degrees = (Math.atan2(-offset.dot(right), offset.dot(forward)) * 180) / Math.PI;
    if (Math.abs(degrees) < BEARING.ahead) return '↑';
    if (Math.abs(degrees) > BEARING.behind) return '↶';
    return degrees > 0 ? '→' : '←';
  }

  interact(action = 'harvest'): ReceptorOutcome {
    const { world } = this;
    const nearest = this.nearest();
    if (!this.canAct()) return refusal('СНАЧАЛА ВЕРНИСЬ В ИГРУ.');
    if (!nearest || nearest.distance > RECEPTOR.reach) return refusal('ПОДЪЕДЬ К РЕЦЕПТОРУ.');
    if (Math.abs(world.player.sp) > RECEPTOR.fastest) return refusal('ОСТАНОВИСЬ У РЕЦЕПТОРА.');
    return action === 'repair' ? repairAt(nearest.site, world) : harvestAt(nearest.site, world);
  }

  /** No site has anything left to do. */
  get isDone(): boolean {
    return !this.sites.some((site) => this.calls(site));
  }

  /** Of the site that the player is led to. */
  summary(): ActivitySummary | null {
    const site = this.tracked ?? this.chooseNext();
    return site && summarise(this, site);
  }

  state() {
    const { time, sites } = this;
    return {
      time,
      total: sites.length,
      cleared: sites.filter(({ cleared }) => cleared).length,
      claims: sites.reduce((sum, { claims }) => sum + claims, 0),
      nearest: this.summary(),
      sites: sites.map((site) => site.state()),
      targets: this.targets.map((clot) => clot.state()),
      enemies: this.enemies.state(),
    };
  }

  dispose(): void {
    this.enemies.dispose();
    this.kit.dispose();
  }

  private get tracked(): ActivitySite | undefined {
    const site = this.siteOf(this.trackedRegionId);
    return site && !site.destroyed && !isSpent(site) ? site : undefined;
  }

  /**
   * The nearest that is held, or has ATP for which there is room. On his way the player keeps his goal until another one
   * is much nearer: from the place of arrival they are all about as far.
   */
  private chooseNext(): ActivitySite | null {
    const { player } = this.world;
    const calls = (site: ActivitySite) => this.calls(site);
    const best = this.nearest(undefined, calls) ?? this.nearest();
    const { next } = this;
    const isKept = next && best && calls(next) && next.position.distanceTo(player.pos) < MUCH_NEARER * best.distance;
    if (!isKept) this.next = best?.site ?? null;
    return this.next;
  }

  private calls({ destroyed, cleared, reserve }: ActivitySite): boolean {
    const { energy, capacity } = this.world.metabolism;
    return !destroyed && (!cleared || (reserve > 0 && energy < capacity));
  }

  /** A site that never had a raider cannot be won. */
  private isBeaten(site: ActivitySite): boolean {
    if (site.infection?.alive) return false;
    let hadRaider = false;
    for (const { region, alive } of this.world.raiders.entities) {
      if (region.id !== site.regionId) continue;
      if (alive) return false;
      hadRaider = true;
    }
    return hadRaider && this.actors(site).length === 0;
  }

  private clear(site: ActivitySite): void {
    const { ctx } = this.world;
    const { points, atp } = site.kind !== 'defend' ? PRIZES.won : site.dna > 0 ? PRIZES.defended : PRIZES.dnaLost;
    site.cleared = true;
    site.reserve = atp;
    ctx.reward(points, 'УЧАСТОК ОТВОЁВАН');
    ctx.message(`${site.name.toUpperCase()}: УЧАСТОК ЧИСТ. У РЕЦЕПТОРА ЕСТЬ ATP.`);
    this.emit('activity-complete', site, { dna: site.dna, reserve: atp });
  }

  private emit(type: string, { id, regionId }: ActivitySite, fields: EventFields): void {
    this.world.event({ type, siteId: id, regionId, ...fields });
  }
}

function isSpent({ cleared, reserve }: ActivitySite): boolean {
  return cleared && reserve === 0;
}
