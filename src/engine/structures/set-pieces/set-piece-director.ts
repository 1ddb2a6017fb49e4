import type { Body } from 'cannon-es';
import type { Vector3 } from 'three';
import type {
  ArcadeCounters,
  ArcadeMarker,
  EventCard,
  EventTone,
  SetPieceHost,
  SetPieces,
} from '../../contracts/set-pieces';
import type { ArcadeContext, ImpactSource } from '../../contracts/structure-context';
import { HeavyImpacts } from './heavy-impacts';
import { Rockslide } from './rockslide/rockslide';
import type { RockslideSite } from './rockslide/rockslide-site';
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

/** What the event panel says of the piece in focus when nothing else happens. */
const CARDS: Record<string, readonly [title: string, hint: string]> = {
  train: ['ПОЕЗД: БЕЙ СЦЕПКИ', 'Локомотив и сцепки — слабые места.'],
  rockfall: ['ОБВАЛ: ВЫБЕЙ ПОДПОРКУ', 'Оранжевая подпорка держит камни.'],
  wreckedTrain: ['СОСТАВ РАЗОБРАН', 'Остовы остаются тяжёлыми укрытиями.'],
};

/** Owns the moving set pieces of one world, steps them, and pays for the mischief done with them. */
export class ArcadeWorld implements SetPieces, SetPieceHost {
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
  sub = null;
  readonly torpedoes = [];
  private readonly impacts: HeavyImpacts;
  private message?: Announcement;
  private combo = 0;
  private lastReward = Number.NEGATIVE_INFINITY;

  constructor(
    readonly ctx: ArcadeContext,
    { enabled = true, site }: ArcadeWorldOptions = {},
  ) {
    this.enabled = enabled;
    this.impacts = new HeavyImpacts(ctx, () => this.sourceSlides);
    // The pieces call their director while they are built, so everything else has to be there.
    if (enabled) this.train = new Train(this);
    if (!enabled || !site) return;
    this.slide = new Rockslide(this, site);
    this.sourceSlides = [this.slide];
  }

  /** Before the physics step. */
  preStep(dt: number): void {
    for (const boulder of this.ctx.physics.boulders) this.trackImpact(boulder, 'БУЛЫЖНИК');
    this.train?.preStep(dt);
  }

  /** After the physics step. */
  update(dt: number): void {
    this.time += dt;
    this.train?.update(dt);
    this.slide?.update();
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

  wave(_n: number): void {}

  spawnSubmarine(): boolean {
    return false;
  }

  get pending(): boolean {
    return false;
  }

  pointOf(focus = this.focus): Vector3 | null {
    if (focus === 'train') {
      const { cars = [] } = this.train ?? {};
      return (cars.find((car) => car.alive) ?? cars[0])?.pos ?? null;
    }
    return this.slide?.support.alive ? this.slide.support.pos : null;
  }

  hud(): EventCard | null {
    if (!this.enabled) return null;
    const { message, time } = this;
    const position = this.pointOf() ?? undefined;
    if (message && time < message.until) return { ...message, position };
    const card = position && this.card();
    return card ? { title: card[0], hint: card[1], tone: 'normal', position } : null;
  }

  markers(): ArcadeMarker[] {
    const markers: ArcadeMarker[] = [];
    const support = this.slide?.support;
    if (support?.alive) markers.push({ kind: 'rockfall', color: '#ffbc61', position: support.pos });
    for (const { alive, pos } of this.train?.cars ?? []) {
      if (alive) markers.push({ kind: 'train', color: '#ffd176', position: pos });
    }
    return markers;
  }

  state() {
    const { enabled, counters, pending, train, impacts } = this;
    return {
      enabled,
      counters: { ...counters },
      pending,
      impacts: [...impacts.log],
      train: train?.state() ?? null,
      rockfall: this.slide?.state() ?? null,
      submarine: null,
    };
  }

  private card(): readonly [string, string] | undefined {
    if (this.focus === 'train') return this.train?.cars.some(({ alive }) => alive) ? CARDS.train : CARDS.wreckedTrain;
    return this.focus === 'rockfall' ? CARDS.rockfall : undefined;
  }
}
