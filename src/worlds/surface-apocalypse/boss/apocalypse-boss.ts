import { type Object3D, Quaternion, Vector3 } from 'three';
import type { PartImpact } from '../../../engine/contracts/game-entity';
import type { GroundFrame } from '../../../engine/contracts/ground-frame';
import type { ReplayMark } from '../../../engine/contracts/replay-marks';
import type { ApocalypseContext, StoryBoss } from '../../../engine/contracts/worlds/apocalypse';
import { DestructibleStructure } from '../../../engine/library';
import { UP } from '../../../math/axes';
import { angleDifference, clamp } from '../../../math/scalars';
import { copyPoint, type Point3, type Triple, toTriple } from '../../../math/vectors';
import { bossAttacks } from './boss-attacks';
import { type BossActs, BossClocks, type BossPhase, RISING_TIME } from './boss-clocks';
import type { DemonFigure } from './demon-figure';

export interface BossContext extends ApocalypseContext {
  figure: DemonFigure;
  bossGround: GroundFrame;
  markStrike(position: Vector3, radius: number): void;
  clearAsh(): void;
  defeated(): void;
}

const HIT_POINTS = 3600;
/** Factors on the damage of a hit. */
const WOUND = { heart: 2.6, exposed: 1.8, closed: 0.45 };
/** m */
const HEART_RADIUS = 6;
const BIRTH_DEPTH = 55;
/** A blast counts in full within `whole` of `pos`, reaches `beyond` its own radius (m), and never under `least`. */
const BLAST = { whole: 9, beyond: 19, least: 0.15 };
const TURN_RATE = 0.7; // rad/s
/** From his death, s. */
const BURSTS_AFTER = 0.35;
/** Of the fire that he goes up in, m. It hurts nobody. */
const DEATH_FIRE = 36;
/** The replay shows him whole, and the helicopter that circles him. */
const FALL: ReplayMark = { locked: true, radius: 120, tail: 4 };
/** From the heart, in his own axes, m. */
const CORE_OFFSET = new Vector3(0, -5, -3.1);
const POS_OFFSET = new Vector3(0, -5, -2);
const UNTURNED = new Quaternion();

const place = new Vector3();
const turn = new Quaternion();

/** The demon. Rounds meet two unseen boxes that follow his chest and his head; they never break, he has hit points. */
export class ApocalypseBoss extends DestructibleStructure implements StoryBoss {
  declare readonly ctx: BossContext;
  readonly air = true;
  readonly hpMax = HIT_POINTS;
  hp = HIT_POINTS;
  weakHits = 0;
  readonly clocks = new BossClocks();
  /** Part ids. */
  readonly core = this.hitBox([15, 22, 12], 'satan-core');
  readonly head = this.hitBox([10, 11, 10], 'satan-head');
  /** About his own up, rad. */
  heading = 0;
  deathTime = 0;
  /** Where the last blow came from. */
  deathOrigin?: Vector3;
  /** What he has burst into. */
  fracture?: object;
  private readonly home = this.g.position.clone();
  private readonly baseQuaternion = this.g.quaternion.clone();
  private readonly attacks: BossActs;

  constructor(ctx: BossContext, { x, y, z }: Point3) {
    super(ctx, { x, y, z, kind: 'satan', name: 'САТАНА РАЗОБРАН. АД ЗАКРЫТ.', reward: 10000 });
    this.landmark = true;
    this.radius = 58;
    this.hitR = 21;
    this.attacks = bossAttacks(this, ctx);
    this.g.add(ctx.figure.g);
    ctx.figure.rig.play('spell', { once: true, duration: RISING_TIME });
    this.pose(0);
  }

  get phase(): BossPhase {
    return this.clocks.phase;
  }

  get exposed(): boolean {
    return this.clocks.exposed;
  }

  get heart(): Object3D {
    return this.ctx.figure.heart;
  }

  /** Only the apocalypse calls it. */
  preStep(dt: number): void {
    if (!this.alive) return;
    this.clocks.step(dt, this.hp / this.hpMax, this.attacks);
    this.pose(dt);
  }

  /** A shell's direct hit comes without a contact, and so is never a heart hit. Answers the points removed. */
  hitDamage(damage: number, contact?: Point3 | { point: Point3 } | null): number {
    const point = contact && 'point' in contact ? contact.point : (contact ?? undefined);
    return this.takeDamage(damage, point !== undefined && this.isAtOpenHeart(point), point);
  }

  override impact({ damage, position }: Pick<PartImpact, 'damage' | 'position'>): number {
    if (!this.alive) return 0;
    this.hitDamage(damage, copyPoint(position, new Vector3()));
    return 1;
  }

  override blast(centre: Point3, radius: number, damage: number): void {
    const away = this.pos.distanceTo(centre);
    const reach = radius + BLAST.beyond;
    if (away >= reach) return;
    this.takeDamage(damage * Math.max(BLAST.least, 1 - Math.max(0, away - BLAST.whole) / reach), false, centre);
  }

  /** Answers the points removed. */
  takeDamage(amount: number, weak = false, point?: Point3): number {
    if (!this.alive) return 0;
    const { ctx, clocks } = this;
    if (point) this.deathOrigin = copyPoint(point, this.deathOrigin ?? new Vector3());
    const factor = !clocks.exposed ? WOUND.closed : weak ? WOUND.heart : WOUND.exposed;
    const removed = Math.min(this.hp, amount * factor);
    this.hp -= removed;
    clocks.flinch(weak);
    if (weak) {
      this.weakHits++;
      ctx.clearAsh();
      ctx.message('ПОПАДАНИЕ В СЕРДЦЕ! ОГНЕННЫЙ ЗАЛП СБИТ.');
    }
    if (this.hp <= 0) this.die();
    return removed;
  }

  /** From his death until he bursts. */
  deathStep(dt: number): void {
    if (this.fracture) return;
    const { figure, bossGround, fractureActor, plumes } = this.ctx;
    this.deathTime += dt;
    figure.convulse(dt, bossGround);
    if (this.deathTime < BURSTS_AFTER) return;
    const origin = this.deathOrigin ?? this.pos.clone();
    this.fracture = fractureActor(figure.rig.g, {
      owner: 'satan',
      origin,
      maxPieces: 72,
      seed: 991,
      materials: figure.rubble,
    });
    plumes.blast(this.pos, DEATH_FIRE);
    this.g.visible = false;
  }

  override snapshot() {
    const { hp, hpMax, weakHits, fracture } = this;
    const { phase, exposed, rage, attackCount, stagger } = this.clocks;
    const rig = this.ctx.figure.rig.state();
    return {
      ...super.snapshot(),
      ...{ hp, hpMax, phase, exposed, rage, rig, fracture, weakHits, stagger },
      position: toTriple(this.pos),
      heart: toTriple(this.heart.getWorldPosition(place)),
      head: toTriple(this.g.localToWorld(place.copy(this.ctx.figure.headPlace))),
      yaw: this.heading,
      feet: rig.feet.map(({ position }) => position),
      soleGaps: rig.feet.map(({ gap }) => gap),
      attacks: attackCount,
    };
  }

  /** Turns him towards the player, raises him, and takes his boxes along with the model. */
  private pose(dt: number): void {
    const { ctx, clocks, home, baseQuaternion, g } = this;
    const { figure, bossGround } = ctx;
    const { x, z } = place.subVectors(ctx.player(), home).applyQuaternion(turn.copy(baseQuaternion).invert());
    this.heading += clamp(angleDifference(Math.atan2(x, z), this.heading), -TURN_RATE * dt, TURN_RATE * dt);
    const sunk = BIRTH_DEPTH * (1 - Math.min(1, clocks.clock / RISING_TIME));
    bossGround.up(home, place).multiplyScalar(-sunk).add(home);
    this.moveTo(place, turn.setFromAxisAngle(UP, this.heading).premultiply(baseQuaternion));

    figure.pose(dt, clocks, bossGround, sunk);
    this.movePart(this.core, place.addVectors(figure.heart.position, CORE_OFFSET), UNTURNED);
    this.movePart(this.head, figure.headPlace, UNTURNED);
    this.pos.addVectors(figure.heart.position, POS_OFFSET).applyQuaternion(g.quaternion).add(g.position);
  }

  private hitBox(size: Triple, tag: string): number {
    const id = this.part(0x222027, size, [0, 0, 0], { tag, hp: 100_000_000 });
    this.parts.get(id)!.m.visible = false;
    return id;
  }

  private isAtOpenHeart(point: Point3): boolean {
    return this.exposed && this.heart.getWorldPosition(place).distanceTo(point) <= HEART_RADIUS;
  }

  private die(): void {
    const { ctx } = this;
    this.alive = false;
    this.clocks.phase = 'defeated';
    ctx.figure.die();
    ctx.physics.remove(this.body);
    ctx.markReplay(this.pos, FALL);
    ctx.reward(this.reward, this.name);
    ctx.defeated();
  }
}
