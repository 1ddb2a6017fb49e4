import { Vector3 } from 'three';
import { pushBounded } from '../../../math/lists';
import { clamp } from '../../../math/scalars';
import { type Point3, toTriple } from '../../../math/vectors';
import {
  centralGravityStep,
  type EnvironmentAcceleration,
  environmentGravityStep,
  orbitalElements,
} from './central-field';
import {
  type AdvanceOptions,
  FLIGHT_STEP,
  type FlightField,
  meetsTargetFirst,
  ROUND_RADIUS,
  type TargetContact,
  targetName,
  timeToGround,
} from './flight-field';
import { describeRound, type ImpactEvent, type ProjectileState, type RoundRecord } from './round-record';

/** A round has met the ground, at the exact point of its curve. */
export interface GroundHit {
  hit: 'ground';
  fraction: number;
  point: Vector3;
  weak?: false;
}

export interface PierceDecision {
  pierce?: boolean;
  speedScale?: number;
}

/** Set by the world. They run inside the physics step: they may change the round, but add or remove none. */
export interface RoundHooks<Contact extends TargetContact = TargetContact> {
  environmentAcceleration?: EnvironmentAcceleration | null;
  projectileContact?(from: Vector3, to: Vector3, round: RoundRecord): Contact | null | undefined;
  /** Is handed the very record that `projectileContact` has returned, or the ground's. */
  onProjectileContact?(round: RoundRecord, contact: Contact | GroundHit): PierceDecision | null | undefined;
}

/** The physics that the rounds fly in; its hooks and its clock are read at use. */
export interface RoundsHost extends FlightField, RoundHooks {
  readonly fixedDt: number;
}

export interface LaunchOptions {
  mass?: number;
  radius?: number;
  id?: string;
}

const MOST_EVENTS = 64;
/** Contacts of one round in one flight step; the time that is left after them is not flown. */
const MOST_PASSES = 5;
/** A piercing round is set this far past its target, m. */
const PIERCE_STEP = 0.02;

const start = new Vector3();
const startVelocity = new Vector3();
const before = new Vector3();
const after = new Vector3();
const normal = new Vector3();
/** What the environment did on a leg; it counts only if the whole leg is flown. */
const legTrace = { environmentSamples: 0, environmentDeltaV: new Vector3() };
const leg: AdvanceOptions = { time: 0, trace: null };

/** The rounds of a planet. Ended ones stay listed until their world takes them out. */
export class PlanetRounds {
  readonly projectiles: RoundRecord[] = [];
  readonly events: ImpactEvent[] = [];
  nextId = 1;

  constructor(private readonly host: RoundsHost) {}

  launch(position: Readonly<Point3>, velocity: Readonly<Point3>, options: LaunchOptions = {}): RoundRecord {
    const { mass = 1, radius = ROUND_RADIUS, id = `round-${this.nextId++}` } = options;
    const initial = orbitalElements(position, velocity, this.host.mu, this.host.center);
    const round: RoundRecord = {
      id,
      mass,
      radius,
      p: new Vector3().copy(position),
      v: new Vector3().copy(velocity),
      alive: true,
      status: 'flight',
      age: 0,
      angularTravel: 0,
      initial,
      initialRadius: initial.radius,
      radialMin: initial.radius,
      radialMax: initial.radius,
      maxEnergyError: 0,
      maxMomentumError: 0,
      samples: 0,
    };
    this.projectiles.push(round);
    return round;
  }

  /** Moves any point through the field, in place; a negative time runs backwards. */
  advance<P extends Point3>(position: P, velocity: Point3, dt: number, options?: Readonly<AdvanceOptions>): P {
    const { mu, center, environmentAcceleration: environment, elapsed, fixedDt } = this.host;
    // An endless time would never leave the loop below: the plain step refuses it.
    if (!environment || !Number.isFinite(dt)) return centralGravityStep(position, velocity, dt, mu, center);
    const kind = options?.kind ?? 'projectile';
    const time = options?.time ?? elapsed;
    const longest = kind === 'projectile' ? FLIGHT_STEP : fixedDt;
    for (let done = 0; Math.abs(dt - done) > 1e-10; ) {
      const step = clamp(dt - done, -longest, longest);
      environmentGravityStep(position, velocity, step, mu, center, environment, time + done, kind, options?.trace);
      done += step;
    }
    return position;
  }

  /** Flies the rounds through the internal step that the physics has just made. */
  stepProjectileClock(): void {
    const { fixedDt, elapsed } = this.host;
    const count = Math.max(1, Math.ceil(fixedDt / FLIGHT_STEP - 1e-9));
    for (let i = 0; i < count; i++) this.stepRounds(fixedDt / count, elapsed - fixedDt + (i * fixedDt) / count);
  }

  stepRounds(dt: number, time = this.host.elapsed - dt): void {
    for (const round of this.projectiles) {
      if (round.status !== 'flight') continue;
      before.subVectors(round.p, this.host.center);
      let flown = 0;
      for (let pass = 0; pass < MOST_PASSES && dt - flown > 1e-8 && round.alive; pass++) {
        flown += this.flyLeg(round, time + flown, dt - flown);
      }
      round.age += flown;
      this.measureOrbit(round);
    }
  }

  projectileState(round: RoundRecord): ProjectileState {
    return describeRound(round, this.host.mu, this.host.center);
  }

  /** Flies for `span` seconds, or up to the first contact; returns the time flown. */
  private flyLeg(round: RoundRecord, time: number, span: number): number {
    const { host } = this;
    const { p, v } = round;
    start.copy(p);
    startVelocity.copy(v);
    legTrace.environmentSamples = 0;
    legTrace.environmentDeltaV.set(0, 0, 0);
    leg.time = time;
    leg.trace = legTrace;
    this.advance(p, v, span, leg);

    const ground = host.groundContact(start, p, round.radius);
    const target = host.projectileContact?.(start, p, round);
    const onTarget = meetsTargetFirst(target, ground);
    if (!onTarget && !ground) {
      if (host.environmentAcceleration) addLegTrace(round);
      return span;
    }

    const flown = onTarget
      ? span * clamp(target.fraction, 0, 1)
      : timeToGround(host, start, startVelocity, round.radius, time, span);
    leg.trace = round;
    this.advance(p.copy(start), v.copy(startVelocity), flown, leg);
    if (onTarget) p.copy(target.point);

    const contact = onTarget ? target : { hit: 'ground' as const, fraction: flown / span, point: p.clone() };
    const decision = host.onProjectileContact?.(round, contact);
    if (onTarget && decision?.pierce) {
      v.multiplyScalar(decision.speedScale ?? 1);
      p.addScaledVector(after.copy(v).normalize(), PIERCE_STEP);
    } else this.end(round, contact, time + flown);
    return flown;
  }

  private end(round: RoundRecord, { hit, weak }: TargetContact, time: number): void {
    round.status = 'impact';
    round.alive = false;
    round.impact = {
      time,
      position: toTriple(round.p),
      speed: round.v.length(),
      target: targetName(hit),
      weak: !!weak,
    };
    pushBounded(this.events, { type: 'impact', id: round.id, ...round.impact }, MOST_EVENTS);
  }

  /** How far the round has come, and how well it keeps to the orbit that it was launched on. */
  private measureOrbit(round: RoundRecord): void {
    const { specificEnergy, angularMomentum } = round.initial;
    const radius = after.subVectors(round.p, this.host.center).length();
    round.angularTravel += Math.atan2(normal.crossVectors(before, after).length(), before.dot(after));
    round.radialMin = Math.min(round.radialMin, radius);
    round.radialMax = Math.max(round.radialMax, radius);
    const energyDrift = Math.abs(round.v.lengthSq() / 2 - this.host.mu / radius - specificEnergy);
    const momentumDrift = Math.abs(normal.crossVectors(after, round.v).length() - angularMomentum);
    round.maxEnergyError = Math.max(round.maxEnergyError, energyDrift / Math.max(1, Math.abs(specificEnergy)));
    round.maxMomentumError = Math.max(round.maxMomentumError, momentumDrift / Math.max(1, angularMomentum));
    round.samples++;
  }
}

function addLegTrace(round: RoundRecord): void {
  round.environmentSamples = (round.environmentSamples ?? 0) + legTrace.environmentSamples;
  round.environmentDeltaV ??= new Vector3();
  round.environmentDeltaV.add(legTrace.environmentDeltaV);
}
