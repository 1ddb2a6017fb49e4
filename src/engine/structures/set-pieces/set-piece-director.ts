import type { Body } from 'cannon-es';
import type { Vector3 } from 'three';
import type { Point3 } from '../../../math/vectors';
import type {
  ArcadeCounters,
  ArcadeMarker,
  EventCard,
  EventTone,
  SetPieces,
  SubmarineHost,
} from '../../contracts/set-pieces';
import type { ArcadeContext, ImpactSource } from '../../contracts/structure-context';
import { eventCard } from './event-card';
import { HeavyImpacts } from './heavy-impacts';
import { onWaterSurface, waterSignedDistance } from './kit/places';
import { Rockslide } from './rockslide/rockslide';
import type { RockslideSite } from './rockslide/rockslide-site';
import { findRiverSite } from './submarine/river-site';
import { Submarine } from './submarine/submarine';
import type { Torpedo } from './submarine/torpedo';
import { PULSE_SPEED, WaterPulse } from './submarine/water-pulse';
import { Train } from './train/train';

export interface ArcadeWorldOptions {
  /** False: the world has heavy bodies, but no train, slide or submarine. */
  enabled?: boolean;
  /** Where its rockslide stands. */
  site?: RockslideSite;
}

interface Announcement {
  title: string;
  hint: string;
  tone: EventTone;
  /** Director time, s. */
  until: number;
}

/** Rewards so close to each other make a combo, s. */
const COMBO_PAUSE = 8;
const LONGEST_COMBO = 3;
const ANNOUNCED = 5; // s
const BOSS_WAVES: ReadonlySet<number> = new Set([4, 7]);
const MOST_WRECKS = 3;
/** A wreck this deep is gone for good, m. */
const SUNK = -4.5;

/** Owns the moving set pieces of one world, steps them, and pays for the mischief done with them. */
export class ArcadeWorld implements SetPieces, SubmarineHost {
  enabled: boolean;
  time = 0;
  focus: string | null = 'rockfall';
  readonly counters: ArcadeCounters = {
    trains: 0,
    rockfalls: 0,
    submarines: 0,
    disarmed: 0,
    launches: 0,
    interceptions: 0,
    detonations: 0,
    environmentKills: 0,
    maxCombo: 0,
  };
  train: Train | null = null;
  slide: Rockslide | null = null;
  /** All rockslides of the world; whoever builds another one adds it. */
  sourceSlides: readonly Rockslide[] = [];
  /** The current or the last one. */
  sub: Submarine | null = null;
  /** In the order of their launch. */
  readonly torpedoes: Torpedo[] = [];
  readonly wrecks: Submarine[] = [];
  message?: Announcement;
  private readonly pulses: WaterPulse[] = [];
  private readonly impacts: HeavyImpacts;
  private combo = 0;
  private lastReward = Number.NEGATIVE_INFINITY;

  constructor(
    readonly ctx: ArcadeContext,
    { enabled = true, site }: ArcadeWorldOptions = {},
  ) {
    this.enabled = enabled;
    this.impacts = new HeavyImpacts(ctx, () => this.sourceSlides);
    // The pieces call their director while they are built, so everything else has to be there.
    if (enabled && (!ctx.surface || ctx.railRoute)) this.train = new Train(this);
    if (!enabled || !site) return;
    this.slide = new Rockslide(this, site);
    this.sourceSlides = [this.slide];
  }

  /** Before the physics step. */
  preStep(dt: number): void {
    for (const boulder of this.ctx.physics.boulders) this.trackImpact(boulder, 'БУЛЫЖНИК');
    this.train?.preStep(dt);
    this.sub?.preStep(dt);
    for (const { rig } of this.wrecks) rig.preStep(dt, true);
  }

  /** After the physics step. */
  update(dt: number): void {
    this.time += dt;
    this.train?.update(dt);
    this.slide?.update();
    this.sub?.update(dt);
    keepWhere(this.torpedoes, (torpedo) => torpedo.update(dt));
    keepWhere(this.wrecks, (wreck) => this.keepsWreck(wreck));
    keepWhere(this.pulses, (pulse) => pulse.update(dt));
    const kills = this.impacts.update(dt);
    for (let kill = 0; kill < kills; kill++) {
      this.counters.environmentKills++;
      this.reward('ПРИРОДА ДОБИЛА', 150);
    }
  }

  trackImpact(body: Body, source: ImpactSource): void {
    this.impacts.watch(body, source);
  }

  /** The second and third reward in a row pay a quarter more each. */
  reward(name: string, points: number): void {
    const { ctx, counters, time } = this;
    this.combo = time - this.lastReward < COMBO_PAUSE ? Math.min(LONGEST_COMBO, this.combo + 1) : 1;
    this.lastReward = time;
    counters.maxCombo = Math.max(counters.maxCombo, this.combo);
    ctx.reward(Math.round(points * (1 + (this.combo - 1) * 0.25)), name, this.combo);
    ctx.sound(440, 880, 0.16, 0.12, 'triangle');
  }

  announce(title: string, hint: string, tone: EventTone = 'normal'): void {
    this.message = { title, hint, tone, until: this.time + ANNOUNCED };
    this.ctx.message(title);
  }

  callOff(): void {
    this.message = undefined;
  }

  /** Two waves of the campaign have a boss. */
  wave(n: number): void {
    if (BOSS_WAVES.has(n)) this.spawnSubmarine();
  }

  /** False while another one is about, or where the river has no room for it. A spherical world brings its own. */
  spawnSubmarine(): boolean {
    const isBusy = this.pending || (this.sub !== null && !this.sub.disposed);
    const { ctx } = this;
    const site = this.enabled && !isBusy && !ctx.surface ? findRiverSite(ctx, this.wrecks) : undefined;
    if (!site) return false;
    this.sub = new Submarine(this, site);
    this.focus = 'submarine';
    return true;
  }

  waterPulse(point: Point3, radius = 46): void {
    this.pulses.push(new WaterPulse(this.ctx, point, radius));
    this.ctx.ring(onWaterSurface(this.ctx, point, 0.12), radius, radius / PULSE_SPEED, 0xb8eeed);
  }

  /** Something is still about to go off. */
  get pending(): boolean {
    return this.sub?.pending === true || this.torpedoes.some(({ alive }) => alive);
  }

  pointOf(focus = this.focus): Vector3 | null {
    const { train, sub, slide, torpedoes } = this;
    if (focus === 'submarine') {
      const torpedo = torpedoes.find(({ alive }) => alive);
      if (torpedo) return torpedo.pos;
      if (!sub || sub.disposed) return null;
      return sub.launcher.alive ? sub.launcher.pos : sub.pos;
    }
    if (focus === 'train') return (train?.cars.find(({ alive }) => alive) ?? train?.cars[0])?.pos ?? null;
    return slide?.support.alive ? slide.support.pos : null;
  }

  hud(): EventCard | null {
    return eventCard(this);
  }

  markers(): ArcadeMarker[] {
    const markers: ArcadeMarker[] = [];
    const support = this.slide?.support;
    if (support?.alive) markers.push({ kind: 'rockfall', color: '#ffbc61', position: support.pos });
    for (const { alive, pos } of this.train?.cars ?? []) {
      if (alive) markers.push({ kind: 'train', color: '#ffd176', position: pos });
    }
    if (this.sub && !this.sub.disposed) {
      markers.push({ kind: 'submarine', color: '#7fe4e1', position: this.sub.pos });
    }
    for (const { pos } of this.torpedoes) markers.push({ kind: 'torpedo', color: '#ff725b', position: pos });
    return markers;
  }

  state() {
    const { enabled, counters, pending, impacts, train, slide, sub, torpedoes, pulses } = this;
    return {
      enabled,
      counters: { ...counters },
      pending,
      impacts: [...impacts.log],
      train: train?.state() ?? null,
      rockfall: slide?.state() ?? null,
      submarine: sub?.state() ?? null,
      torpedoes: torpedoes.map((torpedo) => torpedo.state()),
      waves: pulses.length,
    };
  }

  /** Wrecks drift until they go down, and only the last few are kept. */
  private keepsWreck(wreck: Submarine): boolean {
    wreck.follow();
    const isOld = this.wrecks.indexOf(wreck) < this.wrecks.length - MOST_WRECKS;
    if (!isOld && waterSignedDistance(this.ctx, wreck.body.position) >= SUNK) return true;
    wreck.remove();
    return false;
  }
}

/** Asks each item whether it stays, the newest first. */
function keepWhere<T>(list: T[], stays: (item: T) => boolean): void {
  for (let index = list.length - 1; index >= 0; index--) if (!stays(list[index]!)) list.splice(index, 1);
}
