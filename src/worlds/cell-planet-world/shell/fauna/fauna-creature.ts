/*
 * Steps one creature through its phases: feed, notice, retreat, hide, return, settle and back to
 * feed. A threat can break in during feeding, returning or settling. In each update the senses
 * come first, then the behaviour moves the legs' walker, and the pose at the end puts the rig on
 * the ground and copies its place into `pos`, from which the next update senses. The legs draw
 * from the same random stream as the creature, so adding or moving a draw changes the numbers that
 * come after it.
 */
import { Vector3 } from 'three';
import { textHash } from '../../../../math/hashes';
import type { RandomStream } from '../../../../math/random-streams';
import { eased, smoothRamp } from '../../../../math/scalars';
import { areCloserThan, toTriple } from '../../../../math/vectors';
import { cellRandom } from '../../../cell-creatures';
import { GroundFit, measureSupportGap } from '../../surface/encounters/ground-fit';
import type { BioRegion } from '../../surface/land/bio-regions';
import type { CellPlanetFauna } from './cell-planet-fauna';
import { FAUNA_TIMES, type FaunaDefinition, type FaunaKind, type FaunaPhase, type FaunaPose } from './fauna-kinds';
import { FaunaLegs } from './fauna-legs';
import type { FaunaRig } from './fauna-rig';

interface Stimulus {
  readonly position: Vector3;
  readonly type: string;
  /**
   * On the manager's clock, not the creature's own, which stops while it is hidden.
   */
  readonly time: number;
}

/** m over the ground, at first and more in a fright; 1/s. */
const FLOAT = { height: 4.6, fright: 1.5, ease: 1.8 };
/** m between its lowest point and the ground. */
const CLEARANCE = 0.014;
/** m beyond its notice distance that the tank must be from itself, and from its home, before it comes back. */
const SAFE = { self: 13, home: 15 };
/** m */
const AT_HOME = 0.7;
/**
 * m of arc left to the goal, above which a flight is reported as blocked.
 */
const STOPPED_SHORT = 2;
/** Of its speed in flight. */
const HOMEWARD = 0.55;
/** 1/s */
const OPENING = 9;

/** A shy creature: it feeds, takes fright, runs, hides until all is quiet, and comes home. */
export class FaunaCreature implements FaunaPose {
  readonly id: string;
  readonly kind: FaunaKind;
  /**
   * On the ground even for a floating creature. The tank's distance to it decides whether the
   * creature is updated at all.
   */
  readonly home: Vector3;
  readonly pos: Vector3;
  readonly legs: FaunaLegs;
  /** Built when the tank first comes near. */
  rig: FaunaRig | null = null;
  /**
   * Left here by the manager and used up by the next update.
   */
  stimulus: Stimulus | null = null;
  visible = false;
  destroyed = false;

  phase: FaunaPhase = 'feed';
  phaseTime = 0;
  /** Frights, and homecomings. */
  episode = 0;
  returns = 0;
  feedPulse = 0;
  open = 1;

  private readonly random: RandomStream;
  private fit: GroundFit | null = null;
  private clock = 0;
  /** s during which it takes no fright, and since the last disturbance. */
  private cooldown = 0;
  /**
   * Starts high, as if nothing had happened for some time.
   */
  private quiet = 10;
  private readonly noticeDuration: number;
  private feedDuration: number;
  private feedTime: number;
  /** s until it forages on, and m/s. */
  private wait: number;
  private forageSpeed: number;
  private altitude: number;
  private targetAltitude: number;
  private altitudeTimer = 0;

  constructor(
    private readonly manager: CellPlanetFauna,
    readonly region: BioRegion,
    readonly definition: FaunaDefinition,
  ) {
    const { world } = manager;
    this.kind = definition.kind;
    this.id = `fauna-${region.id}-${this.kind}`;
    // Seeded from the id and the world's seed, so the same creature in the same world draws the
    // same series.
    this.random = cellRandom(textHash(this.id) ^ world.ctx.seed);
    this.legs = new FaunaLegs(world, region, definition, this.random, this.id);
    this.altitude = this.targetAltitude = this.kind === 'vesicle' ? FLOAT.height : 0;
    this.home = world.terrain.surfacePoint(this.legs.homeNormal);
    this.pos = world.terrain.surfacePoint(this.legs.homeNormal, this.altitude);
    this.noticeDuration = this.draw(0.34, 0.25);
    this.feedDuration = this.draw(2.1, 3.7);
    // Starts somewhere within the cycle, so that the creatures do not all feed in step.
    this.feedTime = this.draw(0, this.feedDuration);
    this.wait = this.draw(1, 2);
    this.forageSpeed = this.draw(0.35, 0.16);
  }

  get moving(): boolean {
    return this.legs.moving;
  }

  get stride(): number {
    return this.legs.stride;
  }

  /**
   * A rooted creature never walks; its retreat and return end by time instead of by distance.
   */
  private get isRooted(): boolean {
    return this.definition.speed === 0;
  }

  update(dt: number): void {
    const { manager, stimulus } = this;
    const { player } = manager.world;
    this.clock += dt;
    this.phaseTime += dt;
    this.quiet += dt;
    this.cooldown = Math.max(0, this.cooldown - dt);
    // Cleared at each update, so that it tells whether the creature walked in this one.
    this.legs.moving = false;
    if (player.alive && areCloserThan(player.pos, this.pos, this.definition.notice)) this.notice(player.pos, 'tank');
    // A creature that was hidden may find an old stimulus here, and lets it go without a fright.
    if (stimulus && manager.time - stimulus.time < FAUNA_TIMES.stimulus) this.notice(stimulus.position, stimulus.type);
    this.stimulus = null;
    this.feed(dt);
    this.behave(dt);
    if (this.kind === 'vesicle') this.float(dt);
    this.pose(dt);
  }

  show(visible: boolean): void {
    this.visible = visible;
    if (this.rig) this.rig.root.visible = visible;
  }

  destroy(): void {
    this.destroyed = true;
    this.show(false);
  }

  /**
   * The fields that need a rig are null until the first pose. `support` stays null for a creature
   * without support meshes.
   */
  state() {
    const { id, kind, phase, phaseTime, episode, returns, moving, visible, altitude, destroyed, rig, legs } = this;
    const { terrain } = this.manager.world;
    const { n, forward } = legs.walker;
    return {
      id,
      regionId: this.region.id,
      kind,
      alive: true,
      friendly: true,
      collidable: false,
      destroyed,
      phase,
      phaseTime,
      time: this.clock,
      position: toTriple(this.pos),
      groundPosition: toTriple(terrain.surfacePoint(n)),
      normal: toTriple(n),
      forward: toTriple(forward),
      home: toTriple(this.home),
      noticed: episode > 0,
      reactions: episode,
      returns,
      episode,
      moving,
      visible,
      modeled: rig !== null,
      altitude,
      support: rig?.supportMeshes.length ? measureSupportGap(rig.supportMeshes, terrain) : null,
      faceOrigin: rig && toTriple(rig.root.position),
      facePoint: rig && toTriple(rig.body.nose.getWorldPosition(new Vector3())),
      lastMotion: toTriple(legs.lastMotion),
      motion: rig && { ...rig.state(), open: this.open },
    };
  }

  private draw(least: number, spread: number): number {
    return least + spread * this.random();
  }

  private transition(phase: FaunaPhase): void {
    this.phase = phase;
    this.phaseTime = 0;
    this.legs.moving = false;
  }

  private notice(threat: Vector3, reason: string): void {
    const { phase } = this;
    // This is reset even when no new fright follows, so a threat that lasts keeps the creature in
    // hiding.
    this.quiet = 0;
    if (this.cooldown > 0 || phase === 'notice' || phase === 'retreat' || phase === 'hide') return;
    this.episode++;
    // The direction from the threat to the creature, hence away from it.
    if (!this.isRooted) this.legs.fleeAlong(this.pos.clone().sub(threat));
    this.transition('notice');
    this.manager.emit('fauna-noticed', this, { reason });
  }

  private feed(dt: number): void {
    this.feedTime += dt;
    if (this.feedTime >= this.feedDuration) {
      this.feedTime = 0;
      this.feedDuration = this.draw(2.1, 3.7);
    }
    // One rise and fall in each cycle; the square keeps it from going below 0.
    this.feedPulse = Math.sin(Math.PI * smoothRamp(this.feedTime / this.feedDuration)) ** 2;
  }

  private behave(dt: number): void {
    const { legs, isRooted, phaseTime, manager } = this;
    const { speed } = this.definition;
    switch (this.phase) {
      case 'notice':
        if (!legs.isAtGoal) legs.turnTo(legs.goal, dt);
        if (phaseTime >= this.noticeDuration) this.transition('retreat');
        break;
      case 'retreat': {
        const isDone = isRooted ? phaseTime >= FAUNA_TIMES.close : legs.walk(speed, dt);
        // The time limit ends the flight of a creature that cannot reach its goal, which then
        // hides where it stands.
        if (!isDone && phaseTime < FAUNA_TIMES.flight) break;
        this.transition('hide');
        manager.emit('fauna-retreated', this, { blocked: legs.walker.arcTo(legs.goal) > STOPPED_SHORT });
        break;
      }
      case 'hide':
        if (!this.feelsSafe()) break;
        legs.headFor(legs.homeNormal);
        this.transition('return');
        break;
      case 'return': {
        const isDone = isRooted ? phaseTime >= FAUNA_TIMES.reopen : legs.walk(HOMEWARD * speed, dt);
        // A walk that has ended elsewhere is not enough: it must be within 0.7 m of home, or the
        // phase goes on.
        if (isDone && legs.walker.arcTo(legs.homeNormal) < AT_HOME) this.transition('settle');
        break;
      }
      case 'settle':
        if (phaseTime < FAUNA_TIMES.settle) break;
        this.transition('feed');
        // Without this pause a tank that is still within notice would frighten it again at once.
        this.cooldown = FAUNA_TIMES.calm;
        this.wait = this.draw(1.5, 2);
        this.returns++;
        manager.emit('fauna-returned', this);
        break;
      case 'feed':
        if (!isRooted) this.forage(dt);
    }
  }

  private feelsSafe(): boolean {
    const { pos } = this.manager.world.player;
    const { notice } = this.definition;
    // The margins keep it from coming out at the very edge of its notice distance, only to flee
    // again. The home is tested too, because that is where it is about to go.
    const isTankNear =
      areCloserThan(pos, this.pos, notice + SAFE.self) || areCloserThan(pos, this.home, notice + SAFE.home);
    return !isTankNear && this.quiet > FAUNA_TIMES.quiet && this.phaseTime > FAUNA_TIMES.hide;
  }

  private forage(dt: number): void {
    const { legs } = this;
    this.wait -= dt;
    if (this.wait > 0) return;
    // Two alternating stages: at its goal it picks the next one and waits briefly, then it walks
    // there over many updates and takes a longer rest on arrival.
    if (legs.isAtGoal) {
      legs.forage();
      this.forageSpeed = this.draw(0.35, 0.16);
      this.wait = this.draw(0.4, 0.6);
    } else if (legs.walk(this.forageSpeed, dt)) this.wait = this.draw(1.8, 3.2);
  }

  private float(dt: number): void {
    this.altitudeTimer -= dt;
    if (this.altitudeTimer <= 0) {
      this.altitudeTimer = this.draw(1.8, 2.5);
      this.targetAltitude = this.draw(4.2, 0.8);
    }
    // In a fright the wanted height rises by 1.5 m, for example from 4.6 to 6.1, and the altitude
    // closes part of the gap in each step.
    const wanted = this.targetAltitude + (this.phase === 'notice' || this.phase === 'retreat' ? FLOAT.fright : 0);
    this.altitude += (wanted - this.altitude) * eased(FLOAT.ease, dt);
  }

  /** 0..1: how far it wants to be drawn in. */
  private closing(): number {
    const { phase, phaseTime } = this;
    // Closes over the notice time, stays closed through retreat and hiding, and opens again on the
    // way home.
    if (phase === 'notice') return smoothRamp(phaseTime / this.noticeDuration);
    if (phase === 'return') return 1 - smoothRamp(phaseTime / FAUNA_TIMES.reopen);
    return phase === 'retreat' || phase === 'hide' ? 1 : 0;
  }

  private pose(dt: number): void {
    const { manager } = this;
    const { n, forward } = this.legs.walker;
    this.rig ??= manager.buildRig(this);
    this.fit ??= new GroundFit(manager.world.terrain, this.rig, CLEARANCE);
    // `open` follows the wanted value with a lag, so a fright that interrupts the return does not
    // make the body snap.
    this.open += (1 - this.closing() - this.open) * eased(OPENING, dt);
    // The parts are posed before the fit, which stands the creature on its support meshes as they
    // are now.
    this.rig.pose(this, dt, this.random);
    this.fit.stand(n, forward, this.altitude);
    // The fit leaves the matrices alone while the creature stays in its place, but it breathes and can be hit.
    this.rig.refresh();
    // The rig's root is where the creature really stands after the fit, so distances are measured
    // from there.
    this.pos.copy(this.rig.root.position);
  }
}
