import type { Object3D } from 'three';
import { pushBounded } from '../../../math/lists';
import { clamp } from '../../../math/scalars';
import type { Triple } from '../../../math/vectors';
import type { LaserControl } from '../../contracts/sub-world';
import { type LaserTrace, type LaserWorld, type PublishedTrace, publishTrace, traceLaser } from './laser-trace';
import { CHARGE_FLASHES, LaserVisuals } from './laser-visuals';

/** One shot of the laser, for the world that has to do with what it struck. */
export type LaserPulse = PublishedTrace & { id: string; radius: number; damage: number; impulse?: number };

export interface LaserOptions {
  onPulse?(pulse: LaserPulse): void;
  /** Seconds of holding until it fires. */
  chargeTime?: number;
  /** Seconds from one shot to the next charge. */
  cooldown?: number;
  /** Seconds at full strength, and of fading. */
  pulseTime?: number;
  fadeTime?: number;
  /** m */
  maxRange?: number;
  /** Handed on with the pulse: m, hit points, kg m/s. */
  blastRadius?: number;
  damage?: number;
  impulse?: number;
}

type LaserPhase = 'idle' | 'charging' | 'pulse' | 'fading' | 'cooldown' | 'disposed';

/** From the first glow to the last, the laser shows the way, and not the gun. */
export function isLaserShining({ phase }: { readonly phase: string }): boolean {
  return phase === 'charging' || phase === 'pulse' || phase === 'fading';
}

interface LaserEvent {
  type: 'laser-charge-start' | 'laser-charge-flash' | 'laser-fired' | 'laser-cancelled';
  time: number;
  [detail: string]: unknown;
}

const LONGEST_STEP = 0.05; // s
const KEPT_EVENTS = 32;
const EPSILON = 1e-9;

function bounded(value: number | undefined, usual: number, low: number, high = Number.POSITIVE_INFINITY): number {
  return clamp(Number.isFinite(value) ? (value as number) : usual, low, high);
}

/**
 * The tank's second weapon: held long enough, it burns one hole into whatever the barrel points at, and then has to
 * cool down. It knows nothing of damage: the world that owns it gets every pulse as a plain record.
 */
export class NuclearLaser implements LaserControl {
  readonly onPulse: LaserOptions['onPulse'];
  readonly chargeTime: number;
  readonly cooldownTime: number;
  readonly pulseTime: number;
  readonly fadeTime: number;
  readonly maxRange: number;
  readonly blastRadius: number;
  readonly damage: number;
  readonly impulse: number | undefined;

  /** Advances only while it runs, s. */
  time: number;
  phase: LaserPhase = 'idle';
  phaseTime = 0;
  /** s */
  charge = 0;
  cooldown = 0;
  held = false;
  /** A new charge may begin: after a shot the control must be let go first. */
  armed = true;
  pulses = 0;
  lastReason?: string;
  aim?: LaserTrace;
  /** The shot that is seen now. */
  pulse?: LaserTrace & { id: string };
  readonly events: LaserEvent[] = [];
  flashIndex = 0;
  disposed = false;
  readonly quality: number;
  private readonly visuals: LaserVisuals;

  constructor(
    readonly world: LaserWorld,
    options: LaserOptions = {},
  ) {
    if (!world?.scene || typeof world.launch !== 'function') {
      throw new Error('Nuclear laser needs the actual world scene and muzzle launch');
    }
    this.onPulse = options.onPulse;
    this.chargeTime = bounded(options.chargeTime, 3.2, 0.1);
    this.cooldownTime = bounded(options.cooldown, 10, 0.1);
    this.pulseTime = bounded(options.pulseTime, 0.45, 0.05);
    this.fadeTime = bounded(options.fadeTime, 0.2, 0.01);
    this.maxRange = bounded(options.maxRange, 900, 1, 900);
    this.blastRadius = bounded(options.blastRadius, 42, 1, 60);
    this.damage = bounded(options.damage, 420, 0);
    this.impulse = Number.isFinite(options.impulse) ? Math.max(0, options.impulse as number) : undefined;
    this.time = world.clock ?? 0;
    this.quality = world.ctx?.quality?.() ?? 1;
    this.visuals = new LaserVisuals(world.scene, this.quality);
  }

  /** What is seen of the charge at the muzzle. */
  get glow(): Object3D {
    return this.visuals.muzzle;
  }

  paused(): boolean {
    return this.world.ctx?.paused?.() === true;
  }

  active(): boolean {
    return this.world.active !== false;
  }

  alive(): boolean {
    return this.world.player?.alive !== false;
  }

  running(): boolean {
    return !this.disposed && this.active() && this.alive() && !this.paused();
  }

  /** Whether anything changed by it. */
  setHeld(held: boolean): boolean {
    if (!this.running() || held === this.held) return false;
    this.held = held;
    if (held) return true;
    this.armed = true;
    if (this.phase === 'charging') this.cancel('released');
    return true;
  }

  /** One fixed step; phases end to the moment, whatever its length. */
  update(dt: number): void {
    if (this.disposed || !Number.isFinite(dt) || dt <= 0) return;
    if (!this.active()) this.cancel('inactive');
    else if (!this.alive()) this.cancel('death');
    let remaining = dt;
    while (remaining > 1e-10 && this.running()) {
      if (this.isReady()) this.beginCharge();
      const step = this.nextStep(remaining);
      remaining -= step;
      this.time += step;
      this.cooldown = Math.max(0, this.cooldown - step);
      this.phaseTime += step;
      this.advance(step);
    }
  }

  /** Whether anything was going on. A cooldown is never called off. */
  cancel(reason = 'cancelled'): boolean {
    if (this.disposed) return false;
    const wasBusy = this.charge > 0 || this.phase === 'pulse' || this.phase === 'fading' || this.held;
    this.held = false;
    this.armed = true;
    this.charge = 0;
    this.pulse = undefined;
    this.rest();
    this.lastReason = reason;
    if (wasBusy) this.emit('laser-cancelled', { reason });
    return wasBusy;
  }

  trace(): LaserTrace | undefined {
    return traceLaser(this.world, this.maxRange);
  }

  publishTrace(trace: LaserTrace | undefined): PublishedTrace | undefined {
    return publishTrace(trace);
  }

  fire(): boolean {
    const trace = this.trace();
    if (!trace) {
      this.cancel('invalid-muzzle');
      return false;
    }
    this.pulses++;
    this.pulse = { ...trace, id: `nuclear-laser-${this.pulses}` };
    this.aim = trace;
    this.charge = 0;
    this.armed = false;
    this.enter('pulse');
    this.cooldown = this.cooldownTime;
    this.lastReason = 'fired';
    this.posePulse();
    this.emit('laser-fired', this.pulseRecord(this.pulse));
    this.onPulse?.(this.pulseRecord(this.pulse));
    if (!this.active()) this.cancel('inactive');
    else if (!this.alive()) this.cancel('death');
    return true;
  }

  poseCharge(): void {
    this.visuals.poseCharge(this.aim, this.charge / this.chargeTime, this.time);
  }

  posePulse(): void {
    const share = this.phase === 'pulse' ? this.phaseTime / this.pulseTime : 1;
    const faded = this.phase === 'fading' ? this.phaseTime / this.fadeTime : 0;
    this.visuals.posePulse(this.pulse, share, faded, this.time);
  }

  hide(): void {
    this.visuals.hide();
  }

  emit(type: LaserEvent['type'], details: Record<string, unknown>): LaserEvent {
    const event: LaserEvent = pushBounded(this.events, { type, time: this.time, ...details }, KEPT_EVENTS);
    this.world.event?.(event);
    return event;
  }

  state() {
    const { phase, time, phaseTime, held, armed, charge, cooldown, pulses, pulse, visuals } = this;
    const { chargeTime, cooldownTime, pulseTime, fadeTime, maxRange, blastRadius, damage, impulse } = this;
    const visible = visuals.visible();
    return {
      phase,
      time,
      duration: phaseTime,
      phaseTime,
      held,
      needsRelease: !armed,
      charge,
      chargeProgress: charge / chargeTime,
      cooldown,
      pulses,
      pulseId: pulse?.id,
      actualBeamLength: visible.beam ? (pulse?.distance ?? 0) : 0,
      target: publishTrace(pulse ?? this.aim),
      reason: this.lastReason,
      visible,
      tuning: {
        chargeTime,
        cooldown: cooldownTime,
        pulseTime,
        fadeTime,
        maxRange,
        radius: blastRadius,
        damage,
        impulse,
      },
      render: {
        spiralSegments: visuals.spiralSegments,
        pointLights: visuals.light ? 1 : 0,
        newBodies: 0,
        newColliders: 0,
      },
    };
  }

  dispose(): void {
    if (this.disposed) return;
    this.cancel('disposed');
    this.phase = 'disposed';
    this.disposed = true;
    this.visuals.dispose();
  }

  private isReady(): boolean {
    const isResting = this.phase === 'idle' || this.phase === 'cooldown';
    return isResting && this.cooldown <= 0 && this.held && this.armed;
  }

  private beginCharge(): void {
    this.enter('charging');
    this.charge = 0;
    this.flashIndex = 0;
    this.aim = this.trace();
    this.emit('laser-charge-start', { position: this.muzzle() });
  }

  /** Never past the end of a phase. */
  private nextStep(remaining: number): number {
    let step = Math.min(remaining, LONGEST_STEP);
    if (this.phase === 'charging') step = Math.min(step, this.chargeTime - this.charge);
    else if (this.phase === 'pulse') step = Math.min(step, this.pulseTime - this.phaseTime);
    else if (this.phase === 'fading') step = Math.min(step, this.fadeTime - this.phaseTime);
    else if (this.cooldown > 0) step = Math.min(step, this.cooldown);
    return step < 1e-10 ? Math.min(remaining, 1e-8) : step;
  }

  private advance(step: number): void {
    if (this.phase === 'charging') this.load(step);
    else if (this.phase === 'pulse') {
      if (this.phaseTime >= this.pulseTime - EPSILON) this.enter('fading');
      this.posePulse();
    } else if (this.phase === 'fading') {
      if (this.phaseTime < this.fadeTime - EPSILON) {
        this.posePulse();
        return;
      }
      this.pulse = undefined;
      this.rest();
    } else {
      this.hide();
      if (this.cooldown <= 0) this.phase = 'idle';
    }
  }

  private load(step: number): void {
    if (!this.held) {
      this.cancel('released');
      return;
    }
    this.charge = Math.min(this.chargeTime, this.charge + step);
    this.aim = this.trace();
    if (!this.aim) {
      this.cancel('invalid-muzzle');
      return;
    }
    const progress = this.charge / this.chargeTime;
    const flashes = CHARGE_FLASHES.filter((share) => progress >= share).length;
    if (flashes > this.flashIndex) {
      this.flashIndex = flashes;
      this.emit('laser-charge-flash', { index: flashes, position: this.muzzle(), progress });
    }
    if (this.charge >= this.chargeTime - EPSILON) this.fire();
    else this.poseCharge();
  }

  private enter(phase: LaserPhase): void {
    this.phase = phase;
    this.phaseTime = 0;
  }

  private rest(): void {
    this.enter(this.cooldown > 0 ? 'cooldown' : 'idle');
    this.hide();
  }

  private muzzle(): Triple | undefined {
    return this.aim?.origin.toArray() as Triple | undefined;
  }

  private pulseRecord(pulse: LaserTrace & { id: string }): LaserPulse {
    const { blastRadius: radius, damage, impulse } = this;
    return { ...(publishTrace(pulse) as PublishedTrace), id: pulse.id, radius, damage, impulse };
  }
}
