/*
 * Drives one creature from patrol through notice, pursue, warning and closing to a hold or a miss,
 * then through recovery back to pursue. The actor owns the phase, its clock and the cooldown;
 * step() reads them and lets one branch act. The spot marked by lockCapture() stays fixed from the
 * warning on, and close(), hold() and threatensPlayer() all measure the tank against it, not
 * against the creature. That is why driving off the mark in time is a dodge.
 */
import { Vector3 } from 'three';
import { toTriple } from '../../../../math/vectors';
import { CAPTURE, CaptureClock, HEAVY_HIT, type Impact, TIMINGS } from '../../../cell-encounters';
import { arcBetween } from '../arcs';
import type { Behaviour } from './behaviour';
import type { PlanetBioActor } from './planet-bio-actor';

/** rad/s, rad, m/s and m. */
const PATROL = { turnRate: 1.2, facing: 0.25, speed: 1.7, arrived: 1 };
/** rad/s and s. */
const NOTICE = { turnRate: 1.7, time: 0.6 };
/** It looks so many m ahead, so often (s), and takes the first free way at these turns from its goal (rad). */
const LOOK_OUT = { reach: () => 8, every: 0.5, turns: [0, 0.5, -0.5, 1, -1, 1.5, -1.5, 2.2, -2.2, Math.PI] };

/**
 * Scratch shared by all macrophages: step() fills it before pursue() reads it, and
 * captureContains() fills it again, so no reference to it may be kept.
 */
const tank = new Vector3();

/** It patrols its shore, stalks the tank, marks the ground before it and closes its arms on whatever stands there. */
export class Macrophage implements Behaviour {
  /**
   * Both stay set after an attack is over, so they mean a live threat only together with the
   * phase.
   */
  attackNormal: Vector3 | null = null;
  attackTarget: Vector3 | null = null;
  readonly staggerCooldown = CAPTURE.cooldown.staggered;
  /**
   * Only ever grows and is wrapped where it is read: with 3 patrol points, index 4 leads to point
   * 1.
   */
  private patrolIndex = 0;
  /** Where it last saw a free way, and the s until it looks again. */
  private way: Vector3 | null = null;
  /**
   * Starting at 0 makes the first call of wayTo() look at once.
   */
  private lookIn = 0;
  private readonly wounds = new CaptureClock();
  private damageSerial = 0;

  constructor(private readonly actor: PlanetBioActor) {}

  activate(): void {
    this.actor.transition('patrol');
  }

  step(dt: number): void {
    const { actor } = this;
    const { manager, walker } = actor;
    const isPrey = manager.player.alive && !manager.safePlayer();
    // A dead or safe tank ends whatever phase is running, a hold included. Without a hold,
    // release() does nothing.
    if (!isPrey && actor.phase !== 'patrol') {
      actor.release('safe-zone');
      actor.transition('patrol');
    }
    manager.playerNormal(tank);
    // Read only after the possible fall back to patrol, so this same step already acts in the new
    // phase.
    const { phase, phaseTime } = actor;
    switch (phase) {
      case 'patrol':
        if (isPrey && walker.arcTo(tank) < CAPTURE.noticeRange) {
          actor.transition('notice');
          actor.emit('noticed');
        } else this.patrol(dt);
        break;
      case 'notice':
        walker.turnTo(tank, dt, NOTICE.turnRate);
        if (phaseTime > NOTICE.time) actor.transition('pursue');
        break;
      case 'pursue':
        this.pursue(dt);
        break;
      case 'warning':
        if (phaseTime >= TIMINGS.macrophageWarning) actor.transition('closing');
        break;
      case 'closing':
        if (phaseTime >= TIMINGS.closing) this.close();
        break;
      case 'captured':
        this.hold(dt);
        break;
      default:
        if (phaseTime >= (phase === 'stagger' ? TIMINGS.stagger : TIMINGS.macrophageRecovery))
          actor.transition('pursue');
    }
  }

  isInterruptedBy({ weak, damage }: Impact): boolean {
    return weak || damage >= HEAVY_HIT;
  }

  timeToImpact(): number | null {
    const { phase, phaseTime } = this.actor;
    if (phase === 'warning') return Math.max(0, TIMINGS.macrophageWarning + TIMINGS.closing - phaseTime);
    return phase === 'closing' ? Math.max(0, TIMINGS.closing - phaseTime) : null;
  }

  /**
   * Uses the same reach as close(), so it tells whether the arms would catch the tank if they shut
   * now.
   */
  threatensPlayer(): boolean {
    const { phase, manager } = this.actor;
    return (phase === 'warning' || phase === 'closing') && !manager.safePlayer() && this.captureContains();
  }

  private patrol(dt: number): void {
    const { walker, wave } = this.actor;
    const goal = wave.patrol[this.patrolIndex % wave.patrol.length]!;
    // The angle is the one before this turn, so it turns on the spot until it is within 0.25 rad
    // of its way.
    if (walker.turnTo(this.wayTo(goal, dt), dt, PATROL.turnRate) < PATROL.facing) walker.walk(PATROL.speed, dt, goal);
    if (walker.arcTo(goal) < PATROL.arrived) this.patrolIndex++;
  }

  private pursue(dt: number): void {
    const { walker, cooldown } = this.actor;
    const range = walker.arcTo(tank);
    const isInRange = range < CAPTURE.lock.range;
    // In range it faces the tank itself, not a detour, because the mark will be laid along its
    // heading. If the cooldown still runs, it may creep closer instead of locking.
    const angle = walker.turnTo(isInRange ? tank : this.wayTo(tank, dt), dt, CAPTURE.turnRate);
    if (angle < CAPTURE.lock.angle && isInRange && cooldown <= 0) this.lockCapture();
    else if (angle < CAPTURE.walk.angle && range > CAPTURE.walk.range) walker.walk(CAPTURE.speed, dt, tank);
  }

  /** The north hub stands between its macrophage and the route: one that only went straight would never arrive. */
  private wayTo(goal: Vector3, dt: number): Vector3 {
    // A look may probe ten places, so its result is kept for 0.5 s, even when the goal moves
    // meanwhile. If none is free, it heads for the goal itself.
    this.lookIn -= dt;
    if (this.lookIn <= 0) {
      this.lookIn = LOOK_OUT.every;
      this.way = this.actor.walker.firstFree(goal, LOOK_OUT.turns, LOOK_OUT.reach);
    }
    return this.way ?? goal;
  }

  private lockCapture(): void {
    const { actor } = this;
    // Needs a vector of its own, as the mark must outlast this step.
    const normal = actor.walker.ahead(CAPTURE.lock.ahead, new Vector3());
    this.attackNormal = normal;
    this.attackTarget = actor.manager.terrain.surfacePoint(normal);
    actor.transition('warning');
    actor.emit('warning', {
      duration: TIMINGS.macrophageWarning,
      target: toTriple(this.attackTarget),
      normal: toTriple(normal),
    });
  }

  private close(): void {
    const { actor } = this;
    // Counted before the test, so dodged attacks are included.
    actor.attacks++;
    if (!this.captureContains()) {
      this.recover(CAPTURE.cooldown.dodged);
      actor.emit('dodged');
      return;
    }
    actor.transition('captured');
    actor.captures++;
    this.wounds.start();
    // This entry is what release() looks for; without it the hold could not be ended.
    actor.manager.capturedActors.set(actor.id, actor);
    actor.manager.refreshCapture();
    actor.emit('captured');
  }

  private hold(dt: number): void {
    const { actor } = this;
    // Rising beyond the height tolerance frees the tank just as leaving the radius does.
    if (!this.captureContains(CAPTURE.escapeRadius)) {
      actor.release('escaped');
      this.recover(CAPTURE.cooldown.escaped);
      return;
    }
    if (this.wounds.tick(dt)) {
      // The serial runs on across holds, so no two wounds by this actor share an id.
      const hitId = `planet-bio:${actor.id}:${++this.damageSerial}`;
      actor.manager.options.damagePlayer?.(CAPTURE.damage, CAPTURE.reason, { source: 'environment', hitId });
      actor.emit('wounded', { damage: CAPTURE.damage });
    }
    if (actor.phaseTime < CAPTURE.longestHold) return;
    actor.release('capture-ended');
    this.recover(CAPTURE.cooldown.ended);
  }

  private recover(cooldown: number): void {
    // The cooldown also runs down during recovery; only what is left of it delays the next lock.
    this.actor.cooldown = cooldown;
    this.actor.transition('recover');
  }

  /** The tank is within so many m of the marked spot, and not high above it. */
  private captureContains(reach: number = CAPTURE.radius): boolean {
    const { manager } = this.actor;
    return (
      this.attackNormal !== null &&
      arcBetween(this.attackNormal, manager.playerNormal(tank), manager.radius) < reach &&
      Math.abs(manager.terrain.signedDistance(manager.player.position)) < CAPTURE.heightTolerance
    );
  }
}
