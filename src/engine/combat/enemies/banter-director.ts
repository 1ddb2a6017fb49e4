import { type Object3D, Vector3 } from 'three';
import {
  type BanterEvent,
  BanterLines,
  BanterPriorities,
  type BanterVariant,
  BanterVariantLines,
} from '../../../catalogues/banter-lines';
import { pushBounded } from '../../../math/lists';
import { clamp } from '../../../math/scalars';
import type { TankHitResult } from '../../contracts/tank-hit';

/** Whoever looks like an enemy tank, in any world. */
export interface BanterActor {
  readonly t?: { readonly g?: Object3D; readonly model?: string };
  readonly g?: Object3D;
  readonly pos?: Vector3;
  readonly position?: Vector3;
  readonly alive?: boolean;
  readonly hp?: number;
  readonly maxHp?: number;
  /** Seconds until its gun is loaded. */
  readonly cool?: number;
  readonly cooldown?: number;
  readonly combat?: { readonly id?: string; readonly model?: string; readonly lastHit?: TankHitResult };
  readonly attacks?: number;
  readonly see?: boolean;
  readonly alerted?: boolean;
  readonly phase?: string | number;
  /** Seconds of getting nowhere. */
  readonly stuck?: number;
  readonly sp?: number;
  readonly speed?: number;
  readonly kind?: string;
  readonly model?: string;
  readonly id?: unknown;
}

export interface BanterBubble {
  readonly actor: BanterActor;
  readonly event: BanterEvent;
  readonly text: string;
  /** On the director's clock, s. */
  readonly start: number;
  readonly end: number;
  /** Degrees. */
  readonly tilt: number;
}

export interface BanterScene {
  world?: string;
  enabled?: boolean;
  player?: Vector3;
  /** Who is farther from the player keeps his remarks to himself, m. */
  maxDistance?: number;
}

interface ActorRecord {
  next: number;
  sequence: number;
  hp: number;
  cool: number;
  hit?: TankHitResult;
  attacks: number;
  seen: boolean;
  /** Seconds without moving. */
  still: number;
  readonly position: Vector3;
  idleAt: number;
}

const BUBBLE_TIME = 3.4;
const SCAN_INTERVAL = 0.2;
const MOST_SCANNED = 48;
const KEPT_REMARKS = 24;
const QUIET_START = 1.2;
/** Standing still means moving by less than this between two scans, m². */
const MOTION = 0.003;

export function groupOf({ t, g }: BanterActor): Object3D | undefined {
  return t?.g ?? g;
}

const placeOf = ({ pos, position }: BanterActor): Vector3 | undefined => pos ?? position;
const hpOf = ({ hp, maxHp }: BanterActor): number => hp ?? maxHp ?? 100;
const loadingOf = ({ cool, cooldown }: BanterActor): number => cool ?? cooldown ?? 0;
const seesPlayer = ({ see, alerted, phase }: BanterActor): boolean =>
  see ?? alerted ?? (phase === 'aim' || phase === 'pursue');

/** Decides which enemy says what, and when: a few remarks, never in chorus and never the same one twice in a row. */
export class BanterDirector {
  /** Bubbles at one time. */
  readonly max: number = 2;
  /** Seconds before an actor speaks again, and between any two remarks. */
  readonly cooldown: number = 12;
  readonly gap: number = 3.5;
  time = 0;
  /** The earliest time of the next remark. */
  next = QUIET_START;
  readonly records = new Map<BanterActor, ActorRecord>();
  active: BanterBubble[] = [];
  readonly history: { event: BanterEvent; text: string; time: number; actor: unknown }[] = [];
  lastText = '';
  serial = 0;
  /** Seconds to the next look at everybody. */
  scan = 0;
  world: string | undefined;

  constructor(options: Partial<Pick<BanterDirector, 'max' | 'cooldown' | 'gap'>> = {}) {
    Object.assign(this, options);
  }

  reset(world?: string): void {
    this.world = world;
    this.records.clear();
    this.active = [];
    this.next = this.time + QUIET_START;
  }

  /** True when a remark was made. */
  say(actor: BanterActor, event: BanterEvent): boolean {
    const record = this.records.get(actor);
    if (!record || record.next > this.time || this.next > this.time) return false;
    if (this.active.length >= this.max || actor.alive === false) return false;
    const lines = linesFor(actor, event);
    let index = (record.sequence + this.serial++) % lines.length;
    if (lines[index] === this.lastText) index = (index + 1) % lines.length;
    const text = lines[index]!;
    const { time } = this;
    this.active.push({
      actor,
      event,
      text,
      start: time,
      end: time + BUBBLE_TIME,
      tilt: ((this.serial % 3) - 1) * 3,
    });
    record.sequence++;
    record.next = time + this.cooldown;
    this.next = time + this.gap;
    this.lastText = text;
    pushBounded(this.history, { event, text, time, actor: actor.id ?? actor.combat?.id ?? actor.kind }, KEPT_REMARKS);
    return true;
  }

  update(
    dt: number,
    actors: readonly BanterActor[],
    { world = 'surface', enabled = true, player, maxDistance = 110 }: BanterScene = {},
  ): void {
    if (world !== this.world) this.reset(world);
    if (!enabled) {
      this.active = [];
      return;
    }
    const passed = clamp(dt, 0, 0.1);
    this.time += passed;
    if (this.active.some((bubble) => this.isOver(bubble, actors))) {
      this.active = this.active.filter((bubble) => !this.isOver(bubble, actors));
    }
    this.scan -= passed;
    if (this.scan > 0) return;
    this.scan = SCAN_INTERVAL;
    this.listen(actors, player, maxDistance);
  }

  state() {
    return {
      active: this.active.map(({ event, text, end }) => ({ event, text, remaining: end - this.time })),
      tracked: this.records.size,
      max: this.max,
      history: this.history.slice(),
      physicsBodies: 0,
      drawCalls: 0,
    };
  }

  private isOver({ actor, end }: BanterBubble, actors: readonly BanterActor[]): boolean {
    return end <= this.time || actor.alive === false || !actors.includes(actor);
  }

  private listen(actors: readonly BanterActor[], player: Vector3 | undefined, maxDistance: number): void {
    const candidates: { actor: BanterActor; event: BanterEvent }[] = [];
    for (const actor of actors.slice(0, MOST_SCANNED)) {
      if (actor.alive === false || groupOf(actor)?.visible === false) continue;
      const place = placeOf(actor);
      if (place && player && place.distanceTo(player) > maxDistance) continue;
      const event = this.notice(actor, place);
      if (event) candidates.push({ actor, event });
    }
    for (const actor of this.records.keys()) if (!actors.includes(actor)) this.records.delete(actor);
    candidates.sort((a, b) => BanterPriorities[b.event] - BanterPriorities[a.event]);
    for (const { actor, event } of candidates) if (this.say(actor, event)) return;
  }

  /** What has happened to the actor since the last look. */
  private notice(actor: BanterActor, place: Vector3 | undefined): BanterEvent | undefined {
    const record = this.recordOf(actor, place);
    if (place) {
      record.still = place.distanceToSquared(record.position) < MOTION ? record.still + SCAN_INTERVAL : 0;
      record.position.copy(place);
    }
    const event = this.eventOf(actor, record);
    record.hp = hpOf(actor);
    record.cool = loadingOf(actor);
    record.hit = actor.combat?.lastHit;
    record.attacks = actor.attacks ?? 0;
    record.seen = seesPlayer(actor);
    return event;
  }

  private eventOf(actor: BanterActor, record: ActorRecord): BanterEvent | undefined {
    const hit = actor.combat?.lastHit;
    if (hit && hit !== record.hit) {
      const module = hit.modules.find(({ before, after }) => after < before);
      if (module) return module.name;
      if (hit.status === 'ricochet') return 'ricochet';
      if (hit.damage > 0) return 'hurt';
    }
    if (record.hp - hpOf(actor) > 0.2) return 'hurt';
    if (loadingOf(actor) - record.cool > 0.5 || (actor.attacks ?? 0) > record.attacks) return 'fire';
    const sees = seesPlayer(actor);
    if (sees && !record.seen) return 'meet';
    const triesToMove = (actor.stuck ?? 0) > 0.7 || Math.abs(actor.sp ?? actor.speed ?? 0) > 1;
    if (record.still > 5 && triesToMove) return 'stuck';
    if (!sees || this.time < record.idleAt) return undefined;
    record.idleAt += 24;
    return 'idle';
  }

  private recordOf(actor: BanterActor, place: Vector3 | undefined): ActorRecord {
    const known = this.records.get(actor);
    if (known) return known;
    const count = this.records.size;
    const record: ActorRecord = {
      next: 0,
      sequence: count,
      hp: hpOf(actor),
      cool: loadingOf(actor),
      hit: actor.combat?.lastHit,
      attacks: actor.attacks ?? 0,
      seen: false,
      still: 0,
      position: new Vector3().copy(place ?? { x: 0, y: 0, z: 0 }),
      // Spread out, so that a platoon does not get bored in unison.
      idleAt: this.time + 15 + 5 * (count % 4),
    };
    this.records.set(actor, record);
    return record;
  }
}

function linesFor({ kind, model, combat, t }: BanterActor, event: BanterEvent): readonly string[] {
  const variant = kind === 'infected-tank' ? 'infected' : (model ?? combat?.model ?? t?.model ?? '');
  const own = Object.hasOwn(BanterVariantLines, variant)
    ? BanterVariantLines[variant as BanterVariant][event]
    : undefined;
  return own ?? BanterLines[event];
}
