import { Vector3 } from 'three';
import { beats } from '../../../../math/scalars';
import type { Point3, PointXZ } from '../../../../math/vectors';
import type { ExposureMap } from '../../../contracts/game-entity';
import type { SubmarineHost, SubmarinePiece } from '../../../contracts/set-pieces';
import type { ArcadeContext, StructureContext } from '../../../contracts/structure-context';
import { DestructibleStructure } from '../../model/destructible-structure';
import { followBody, freeAwakeBody } from '../../model/loose-structure';
import { onWaterSurface, scaledUp, waterSignedDistance } from '../kit/places';
import { spray } from '../kit/spray';
import { BuoyancyRig } from './buoyancy-rig';
import { LaunchTimer } from './launch-timer';
import { LauncherHatch } from './launcher-hatch';
import { buildSubmarineParts, type Compartment } from './submarine-parts';
import { Torpedo } from './torpedo';

const START_DEPTH = -3.2; // m
const MASS = 5200; // kg
/** N s per point of damage: how hard an explosion pushes the hull. */
const PUSH = 550;
/** The hull has surfaced when its middle lies no deeper, m. */
const SURFACED = -0.7;
/** Share of a compartment that fills in a second, for each plate that is gone, and without its keel. */
const LEAK = 0.15;
const BREACH = 2;
const FULL = 0.9;
/** Two of them sink the boat. */
const FULL_COMPARTMENTS = 2;
/** Seconds after the end of its mission: it lets water in, and what has not sunk by then stays as a wreck. */
const DIVE = 6;
const GIVE_UP = 16;
/** m */
const SUNK = -4.5;
/** Tags of what flies off when the hull goes up. */
const TOP = new Set(['cabin', 'mast', 'sensor']);

const SPLASHES = 40; // per second

const point = new Vector3();

/** Comes up in the river, opens its hatch and fires a torpedo at the player, unless it is stopped. */
export class Submarine extends DestructibleStructure implements SubmarinePiece {
  static override readonly className = 'Submarine';

  readonly compartments: Compartment[];
  readonly rig: BuoyancyRig;
  readonly timer = new LaunchTimer();
  readonly launcher: LauncherHatch;
  hp = 240;
  /** Seconds since it has nothing left to do. */
  retreat = 0;
  disposed = false;
  private beeped = 0;
  private age = 0;

  constructor(
    readonly host: SubmarineHost,
    readonly site: PointXZ,
    /** On a sphere it brings the frame in which the site lies. */
    ctx: ArcadeContext & Pick<StructureContext, 'pose' | 'poseForStructure'> = host.ctx,
  ) {
    // The director pays for it, the structure itself doesn't.
    const silent = { ...ctx, height: ctx.surface ? undefined : ctx.ground, reward() {} };
    super(silent, {
      x: site.x,
      y: START_DEPTH,
      z: site.z,
      yaw: Math.PI / 2,
      kind: 'submarine',
      name: 'АТОМОХОД',
      reward: 0,
    });
    this.compartments = buildSubmarineParts(this);
    this.batch();
    this.radius = 8;
    this.hitR = 6;
    const { body } = this;
    freeAwakeBody(this, MASS);
    body.linearDamping = 0.2;
    body.angularDamping = 0.5;
    body.blastTransmission = 0.2;
    this.rig = new BuoyancyRig(host.ctx, body);
    this.launcher = new LauncherHatch(this);
    this.follow();
    host.trackImpact(body, 'АТОМОХОД');
    host.announce('АТОМОХОД НА ДАЧЕ', 'В речке всплывает лодка. Разбей красный люк!', 'boss');
    this.ring(14, 1.8, 0x98dedc);
    host.ctx.sound(180, 360, 0.7, 0.15, 'sawtooth');
  }

  /** It still means to fire. */
  get pending(): boolean {
    return this.timer.phase === 'rising' || this.timer.phase === 'armed';
  }

  get hatch(): LauncherHatch['lidGroup'] {
    return this.launcher.lidGroup;
  }

  /** Before the physics step. */
  preStep(dt: number): void {
    if (!this.disposed) this.rig.preStep(dt, this.timer.phase === 'destroyed' || this.retreat > DIVE);
  }

  /** A hull without any load rules: whatever lost its frame falls off. */
  override settle(): void {
    let hasChanged = true;
    while (hasChanged) {
      hasChanged = false;
      for (const { id, supports } of this.parts.values()) {
        if (!supports?.length || supports.some((support) => this.parts.has(support))) continue;
        this.loseSupport(id);
        hasChanged = true;
      }
    }
    if (this.parts.size === 0) this.destroy();
  }

  override blast(centre: Point3, radius: number, damage: number, exposures?: ExposureMap): void {
    if (!this.alive) return;
    this.ctx.physics.blast(this.body, centre, radius, damage * PUSH);
    super.blast(centre, radius, damage, exposures);
    this.hp -= damage * Math.max(0, 1 - this.pos.distanceTo(centre) / radius);
    if (this.hp <= 0) this.destroy();
  }

  destroy(): boolean {
    if (!this.alive) return false;
    const { host, body, pos, g } = this;
    const { ctx } = host;
    this.alive = false;
    this.timer.destroy();
    this.launcher.close();
    this.retreat = DIVE + 1;
    host.counters.submarines++;
    // Nobody hides or shows what is no longer a target.
    g.visible = true;
    const velocity = scaledUp(ctx, pos, 6).add(body.velocity);
    for (const { id, tag } of [...this.parts.values()]) if (TOP.has(tag)) this.release(id, velocity);
    this.settle();
    ctx.explode(scaledUp(ctx, pos, 1).add(pos), 27, 80, 1.3);
    host.waterPulse(pos, 34);
    host.callOff();
    host.reward('ФЛОТ ЗАКОНЧИЛСЯ', 1100);
    return true;
  }

  /** The hatch is gone. */
  disarm(): void {
    if (!this.timer.disarm()) return;
    this.retreat = 0;
    this.host.counters.disarmed++;
    this.host.callOff();
    this.host.reward('ЛЮК ЗАКОЛОЧЕН', 650);
  }

  override update(dt: number): boolean {
    if (this.disposed) return false;
    this.follow();
    this.flood(dt);
    this.count(dt);
    this.splash(dt);
    if (!this.pending) this.retreat += dt;
    const depth = waterSignedDistance(this.host.ctx, this.body.position);
    if (this.retreat > DIVE && depth < SUNK) {
      this.disposed = true;
      this.remove();
    } else if (this.retreat > GIVE_UP) {
      this.disposed = true;
      this.alive = false;
      this.launcher.close();
      this.host.wrecks.push(this);
    }
    return !this.disposed;
  }

  /** Draws it where its body is. */
  follow(): void {
    followBody(this);
    this.pos.copy(this.g.position);
    this.launcher.update();
  }

  override remove(): void {
    this.launcher.dispose();
    super.remove();
  }

  state() {
    const { timer, hp, parts, compartments, launcher, pos, disposed } = this;
    return {
      phase: timer.phase,
      remaining: timer.remaining,
      hp,
      parts: parts.size,
      compartments: compartments.map((compartment) => ({ holes: this.holes(compartment), flood: compartment.flood })),
      launcherHP: launcher.hp,
      launcher: launcher.alive,
      position: pos.toArray(),
      target: launcher.pos.toArray(),
      disposed,
    };
  }

  private holes({ skin }: Compartment): number {
    return skin.filter((id) => !this.parts.has(id)).length;
  }

  private flood(dt: number): void {
    let full = 0;
    for (const compartment of this.compartments) {
      const leak = this.parts.has(compartment.frame) ? LEAK * this.holes(compartment) : BREACH;
      compartment.flood = Math.min(1, compartment.flood + leak * dt);
      if (compartment.flood > FULL) full++;
    }
    if (full >= FULL_COMPARTMENTS) this.destroy();
  }

  private count(dt: number): void {
    const { timer, launcher, host } = this;
    const { ctx } = host;
    const event = timer.update(dt, waterSignedDistance(ctx, this.body.position) > SURFACED);
    if (event === 'armed') {
      ctx.sound(440, 220, 0.35, 0.15, 'square');
      this.ring(9, 1, 0xaff0e8);
    }
    if (timer.phase === 'armed') {
      launcher.raise(dt);
      const second = Math.ceil(timer.remaining);
      if (second !== this.beeped) ctx.sound(second <= 5 ? 650 : 440, 220, 0.08, 0.08, 'square');
      this.beeped = second;
    }
    if (event === 'launch') this.fire();
  }

  /** The river boils along the hull while it comes up and while it goes down. */
  private splash(dt: number): void {
    const { body, g, host } = this;
    this.age += dt;
    if (!beats(this.age, dt, SPLASHES)) return;
    const climb = scaledUp(host.ctx, body.position, 1, point).dot(body.velocity);
    if (Math.abs(climb) <= 0.25 || Math.abs(waterSignedDistance(host.ctx, body.position)) >= 3) return;
    const count = Math.floor(this.age * SPLASHES);
    const side = count % 2 === 0 ? 1.9 : -1.9;
    point
      .set(side, 0, ((count * 5) % 13) - 6)
      .applyQuaternion(g.quaternion)
      .add(this.pos);
    spray(host.ctx, onWaterSurface(host.ctx, point, 0.1, point), { strength: 4, spread: 1.2, turn: count });
  }

  private fire(): void {
    const { host } = this;
    const { ctx } = host;
    point.set(0, 0, 7).applyQuaternion(this.g.quaternion).add(this.pos);
    host.torpedoes.push(new Torpedo(host, onWaterSurface(ctx, point, 0.3), ctx.player()));
    host.counters.launches++;
    host.announce('ЗАРЯД В ВОДЕ', 'Сбей торпеду или отъезжай от берега.', 'danger');
    ctx.sound(120, 880, 0.8, 0.18, 'sawtooth');
  }

  private ring(radius: number, seconds: number, colour: number): void {
    const { ctx } = this.host;
    ctx.ring(onWaterSurface(ctx, this.pos, 0, point), radius, seconds, colour);
  }
}
