import { Vector3 } from 'three';
import type { FlatPose, FrontierContext } from '../../contracts/structure-context';
import { groundOf } from '../../ground-frame/ground-of';
import type { FuelTank } from '../buildings/fuel-tank';
import { followBody, freeAwakeBody } from '../model/loose-structure';
import { applyThrust } from './rocket-thrust';
import { countStanding, ENGINES_NEEDED, type LaunchPad, type PoweredStructure, StagedRocket } from './staged-rocket';

export interface ServicedPad extends LaunchPad {
  /** The arm that holds the rocket until it goes. */
  arm: number;
}

type RocketPhase = 'idle' | 'countdown' | 'launch' | 'aborted' | 'falling' | 'wreck' | 'departed';

const MASS = 52000; // kg
/** From the rocket's origin up to its centre of mass, m. */
const CENTRE_HEIGHT = 27;
const THRUST = 1.65; // times its weight
const WAKING_DISTANCE = 165; // m from the player
const IGNITION = 4; // s before the launch
const FLIGHT = 28; // s until it has left for space
const ARM_PUSH = new Vector3(7, 1, 0);
const TIPPING_PUSH = new Vector3(140000, 0, 50000); // N·s
const TIPPING_HEIGHT = 18; // m
const GROUNDED = 8; // m from the centre of mass to the ground

/** Counts down when the player comes near, and flies unless its power, its fuel or its supports go first. */
export class SpaceportRocket extends StagedRocket<ServicedPad> {
  static override readonly className = 'SpaceportRocket';
  declare readonly ctx: FrontierContext;

  phase: RocketPhase = 'idle';
  /** s; a mission may set it before the start. */
  countdown = 24;
  /** Seconds since the rocket came off the pad. */
  flightAge = 0;
  offset = CENTRE_HEIGHT;

  constructor(ctx: FrontierContext, pose: FlatPose, pad: ServicedPad, fuel: FuelTank, generator: PoweredStructure) {
    super(ctx, { ...pose, kind: 'rocket', name: 'ЗАПУСК ОТМЕНЁН', reward: 900 }, pad, fuel, generator);
    this.landmark = true;
    this.batch();
  }

  /** False when the rocket isn't waiting, or has nothing to fly with. */
  start(): boolean {
    if (this.phase !== 'idle' || !this.ready()) return false;
    this.phase = 'countdown';
    this.ctx.message('ЦАРЬ-ГОРА: ДО ЗАПУСКА 24 СЕКУНД');
    return true;
  }

  /** The rocket leaves the pad, up or down. */
  dynamic(phase: 'launch' | 'falling'): void {
    this.phase = phase;
    freeAwakeBody(this, MASS, this.offset);
    if (phase === 'falling')
      this.ctx.physics.impulse(this.body, this.above(TIPPING_HEIGHT), this.siteDirection(TIPPING_PUSH));
  }

  override update(dt: number): boolean {
    if (!this.alive) return false;
    this.checkDamage();
    if (this.phase === 'idle' && this.ctx.player().distanceTo(this.pos) < WAKING_DISTANCE) this.start();
    if (this.stands()) this.stepOnPad(dt);
    if (!this.stands()) this.stepInFlight(dt);
    return this.alive;
  }

  override snapshot() {
    const { phase, countdown, flightAge } = this;
    const stages = countStanding(this, this.stages);
    return { ...super.snapshot(), phase, countdown, flightAge, stages, engines: countStanding(this, this.engines) };
  }

  private stands(): boolean {
    return this.phase === 'idle' || this.phase === 'countdown' || this.phase === 'aborted';
  }

  private checkDamage(): void {
    if ((this.stands() || this.phase === 'launch') && countStanding(this, this.stages) < this.stages.length) {
      if (this.body.mass === 0) this.dynamic('falling');
      this.phase = 'falling';
      this.ctx.message('РАКЕТА: СТУПЕНЬ РАЗРУШЕНА');
    }
    if (this.phase === 'launch' && countStanding(this, this.engines) < ENGINES_NEEDED) {
      this.phase = 'falling';
      this.ctx.message('ТЯГИ НЕ ХВАТАЕТ');
    }
  }

  private stepOnPad(dt: number): void {
    const { pad, ctx } = this;
    if (!pad.parts.has(pad.deck)) {
      this.dynamic('falling');
      ctx.message('РАКЕТА ПОТЕРЯЛА ОПОРУ');
    } else if (this.phase === 'countdown') {
      if (this.ready()) this.countDown(dt);
      else {
        this.phase = 'aborted';
        ctx.message('ЗАПУСК СОРВАН: ТОПЛИВО ИЛИ ПИТАНИЕ');
      }
    }
  }

  private countDown(dt: number): void {
    const { pad, ctx } = this;
    this.countdown -= dt;
    if (this.countdown < IGNITION) ctx.flare(this.g.position, dt, this.countdown);
    if (this.countdown > 0) return;
    pad.release(pad.arm, pad.siteDirection(ARM_PUSH));
    // Cable and connector go with the arm, or the rocket would catch on them.
    pad.settle();
    this.dynamic('launch');
    ctx.message('ЦАРЬ-ГОРА: ПОЕХАЛИ');
  }

  private stepInFlight(dt: number): void {
    const { ctx, body } = this;
    this.flightAge += dt;
    followBody(this, this.offset);
    if (this.phase === 'launch' && this.parts.has(this.core)) {
      applyThrust(this, THRUST);
      ctx.flare(this.g.position, dt, this.flightAge);
    }
    const height = groundOf(ctx).altitude(body.position);
    if (this.phase === 'falling' && this.flightAge > 2 && height < GROUNDED) {
      this.phase = 'wreck';
      body.allowSleep = true;
      ctx.explode(this.above(4), 32, 130, 1.5);
    }
    if (this.phase === 'launch' && this.flightAge > FLIGHT) {
      this.phase = 'departed';
      this.remove();
      ctx.reward(600, 'РАКЕТА ВЫШЛА В КОСМОС');
    }
  }
}
