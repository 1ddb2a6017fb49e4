import type { Body, ContactEquation } from 'cannon-es';
import { Vector3 } from 'three';
import type { FlatPose, LandmarkContext, StructureContext } from '../../contracts/structure-context';
import { groundOf } from '../../ground-frame/ground-of';
import { buildFuelTruck, type FuelTank } from '../../structures/buildings/fuel-tank';
import { applyThrust } from '../../structures/frontier/rocket-thrust';
import {
  countStanding,
  ENGINES_NEEDED,
  type LaunchPad,
  type PoweredStructure,
  StagedRocket,
} from '../../structures/frontier/staged-rocket';
import { DestructibleStructure } from '../../structures/model/destructible-structure';
import { followBody, freeAwakeBody } from '../../structures/model/loose-structure';

type PocketRocketPhase = 'idle' | 'countdown' | 'launch' | 'aborted' | 'falling' | 'wreck';

/** What the rocket struck hard in the last physics step. */
interface RocketContact {
  tower: boolean;
  terrain: boolean;
  pad: boolean;
  /** The hardest blow, m/s. */
  speed: number;
}

export interface PocketSpaceportGroup {
  /** Pad, generator, fuel, tower and rocket, in this order. */
  entities: DestructibleStructure[];
  pad: LaunchPad;
  generator: PoweredStructure;
  fuel: FuelTank;
  tower: LaunchTower;
  rocket: PocketRocket;
}

const ROCKET_MASS = 8000; // kg
const ROCKET_CENTRE = 6.5; // m above its origin
const THRUST = 1.7; // times its weight
const WAKING_DISTANCE = 80; // m from the player
const TOWER_MASS = 9000;
const TOWER_CENTRE = 9;
const TOWER_PUSH = new Vector3(42000, 0, 0); // N·s, towards the rocket
const ARM_PUSH = new Vector3(-2, 1, 6); // m/s
const HARD_HIT = 2; // m/s
/** A falling rocket explodes once it leans more than this (cosine), but not at once. */
const TIPPED = 0.75;
const TIPPING_TIME = 1.5; // s

const up = new Vector3();

/** The vegetable plot's own rocket. Once it flies it never comes back. */
export class PocketRocket extends StagedRocket {
  static override readonly className = 'PocketRocket';
  declare readonly ctx: LandmarkContext;

  /** Holds the rocket by its nose until it goes. */
  declare tower?: LaunchTower;
  phase: PocketRocketPhase = 'idle';
  /** s; a mission may set it before the start. */
  countdown = 95;
  flightAge = 0;
  contact: RocketContact | null = null;
  /** How far the body's centre lies above the origin, once it is loose; m. */
  declare offset?: number;

  constructor(ctx: LandmarkContext, pose: FlatPose, pad: LaunchPad, generator: PoweredStructure, fuel: FuelTank) {
    const { x, y, z, yaw } = pose;
    const options = { x, y, z, yaw, kind: 'pocketrocket', name: 'ЗАПУСК НЕ СОСТОЯЛСЯ', reward: 600 } as const;
    super(ctx, options, pad, fuel, generator, { radius: 1.4, bottom: 1, stageHeight: 3.3, stages: 3, upper: 1.5 });
    this.batch();
    this.body.addEventListener('collide', ({ body, contact }: { body?: Body; contact?: ContactEquation }) => {
      if (body && contact) this.noteContact(body, Math.abs(contact.getImpactVelocityAlongNormal()));
    });
  }

  start(): boolean {
    if (this.phase !== 'idle') return false;
    this.phase = 'countdown';
    return true;
  }

  override update(dt: number): boolean {
    if (!this.alive) return false;
    this.takeContact();
    this.checkDamage();
    if (this.phase === 'countdown') this.countDown(dt);
    if (this.phase === 'idle' && this.ctx.player().distanceTo(this.pos) < WAKING_DISTANCE) this.start();
    if (this.phase === 'falling') this.comeLoose();
    if (this.offset !== undefined) this.fly(dt, this.offset);
    return true;
  }

  wreck(): void {
    if (this.phase === 'wreck') return;
    this.phase = 'wreck';
    this.ctx.explode(this.above(4), 20, 70, 1);
  }

  override snapshot() {
    const { phase, countdown, flightAge, body, ctx } = this;
    const altitude = ctx.surface ? groundOf(ctx).altitude(body.position) : body.position.y;
    const core = this.parts.has(this.core);
    return { ...super.snapshot(), phase, countdown, core, flightAge, altitude };
  }

  /**
   * Comes from inside the physics step. The body is let go only after it: moved between the finding and the solving of
   * contacts, it would seem to stand metres deep in its pad.
   */
  private noteContact(other: Body, speed: number): void {
    if (speed <= HARD_HIT) return;
    this.contact ??= { tower: false, terrain: false, pad: false, speed };
    const { contact } = this;
    contact.tower ||= other.gameEntity?.kind === 'launchtower';
    contact.terrain ||= this.ctx.physics.isTerrainBody?.(other) === true;
    contact.pad ||= other === this.pad.body;
    contact.speed = Math.max(contact.speed, speed);
  }

  private takeContact(): void {
    const { contact, phase, ctx } = this;
    this.contact = null;
    if (!contact || phase === 'wreck') return;
    if (phase === 'falling') {
      if (ctx.surface && (contact.terrain || contact.pad)) this.wreck();
    } else if (contact.tower) {
      this.phase = 'falling';
      this.tower?.followThrough();
      ctx.message('БАШНЯ ПОПАЛА В РАКЕТУ');
    }
  }

  private comeLoose(): void {
    if (this.offset !== undefined) return;
    this.offset = ROCKET_CENTRE;
    freeAwakeBody(this, ROCKET_MASS, this.offset);
  }

  private checkDamage(): void {
    const mayBreak = this.phase === 'idle' || this.phase === 'countdown' || this.phase === 'launch';
    if (mayBreak && countStanding(this, this.stages) < this.stages.length) {
      this.phase = 'falling';
      this.ctx.message('СТУПЕНЬ РАКЕТЫ РАЗРУШЕНА');
    }
    if (this.phase === 'launch' && countStanding(this, this.engines) < ENGINES_NEEDED) this.phase = 'falling';
  }

  private countDown(dt: number): void {
    if (!this.ready()) {
      this.phase = 'aborted';
      this.ctx.message('ОГОРОД ОСТАЛСЯ НА ЗЕМЛЕ');
      return;
    }
    this.countdown -= dt;
    if (this.countdown > 0) return;
    this.phase = 'launch';
    this.tower?.dropArm();
    this.comeLoose();
    // It holds its heading, whatever brushed against it on the pad.
    this.body.angularDamping = 0.8;
  }

  private fly(dt: number, offset: number): void {
    const { ctx, g } = this;
    this.flightAge += dt;
    followBody(this, offset);
    up.set(0, 1, 0).applyQuaternion(g.quaternion);
    if (this.phase === 'launch' && this.parts.has(this.core)) {
      applyThrust(this, THRUST);
      ctx.flare(g.position, dt, this.flightAge);
    }
    if (this.phase === 'falling' && this.flightAge > TIPPING_TIME && up.dot(this.worldUp()) < TIPPED) this.wreck();
  }
}

/** Stands free beside the rocket, and falls on it as one piece when a foot goes. */
export class LaunchTower extends DestructibleStructure {
  static override readonly className = 'LaunchTower';

  feet: number[];
  arm: number;
  declare offset?: number;

  constructor(ctx: StructureContext, { x, y, z, yaw }: FlatPose) {
    super(ctx, { x, y, z, yaw, kind: 'launchtower', name: 'БАШНЯ УШЛА В ОГОРОД', reward: 180 });
    const sides = [-2, 2];
    this.feet = sides.map((at) => this.part(0xd49a4e, [1, 1.4, 1], [0, 0.7, at], { tag: 'towerSupport', hp: 38 }));
    for (const at of sides) this.part(0x638d83, [0.5, 16, 0.5], [0, 9.4, at], { tag: 'column', hp: 55 });
    for (const level of [2, 5, 8, 11, 14, 17]) {
      this.part(0xb9c4aa, [2.6, 0.2, 4.6], [0, level, 0], { tag: 'platform', hp: 25 });
      this.beam(0x779c8a, [0, level, -2], [0, level + 3, 2], 0.18, { tag: 'brace', hp: 18 });
    }
    this.arm = this.part(0xe0b968, [7, 0.45, 0.6], [3, 13, 0], { tag: 'serviceArm', hp: 30 });
    this.batch();
  }

  /** The arm reaches over the rocket's shoulder: it must go before the start, and must not touch the rocket. */
  dropArm(): void {
    const arm = this.parts.get(this.arm);
    if (!arm) return;
    arm.m.userData.fragmentRole = 'cosmetic';
    this.release(arm.id, this.siteDirection(ARM_PUSH));
  }

  /** Its arm has met a rocket that was still fixed, and has stopped it dead. The arm snaps, or both would stand locked. */
  followThrough(): void {
    if (!this.parts.has(this.arm)) return;
    this.dropArm();
    this.body.velocity.setZero();
    this.body.angularVelocity.setZero();
    this.push();
  }

  override update(_dt: number): boolean {
    if (!this.alive) return false;
    if (this.offset === undefined && countStanding(this, this.feet) < this.feet.length) this.topple();
    if (this.offset !== undefined) followBody(this, this.offset);
    return true;
  }

  private topple(): void {
    this.offset = TOWER_CENTRE;
    freeAwakeBody(this, TOWER_MASS, this.offset);
    this.push();
    this.ctx.message('БАШНЯ ПАДАЕТ — ОТОЙДИ');
  }

  private push(): void {
    this.ctx.physics.impulse(this.body, this.above(16), this.siteDirection(TOWER_PUSH));
  }
}

/** A small launch site in a vegetable plot: knock out one of the tower's feet, and the rocket stays at home. */
export function buildPocketSpaceport(ctx: LandmarkContext, site: FlatPose): PocketSpaceportGroup {
  const { x, y, z, yaw } = site;
  const pad = buildPad(ctx, { x, y, z, yaw });
  const generator = buildGenerator(ctx, { x: x - 13, y, z: z + 9 });
  const fuel = buildFuelTruck(ctx, { x: x + 11, y, z: z + 8, kind: 'pocketfuel' });
  const tower = new LaunchTower(ctx, { x: x - 6, y, z, yaw });
  const rocket = new PocketRocket(ctx, { x, y, z, yaw }, pad, generator, fuel);
  rocket.tower = tower;
  return { entities: [pad, generator, fuel, tower, rocket], pad, generator, fuel, tower, rocket };
}

function buildPad(ctx: StructureContext, pose: FlatPose): LaunchPad {
  const options = { ...pose, kind: 'miniport', name: 'СТАРТ В ОГОРОДЕ РАЗОБРАН', reward: 250 } as const;
  const pad = new DestructibleStructure(ctx, options);
  const deck = pad.part(0x92a28f, [12, 0.4, 10], [0, -0.1, 0], { tag: 'deck', hp: 110 });
  return Object.assign(pad.batch(), { deck });
}

function buildGenerator(ctx: StructureContext, pose: FlatPose): PoweredStructure {
  const options = { ...pose, kind: 'pocketgenerator', name: 'ПИТАНИЕ ОТКЛЮЧЕНО', reward: 150 } as const;
  const generator = new DestructibleStructure(ctx, options);
  const core = generator.part(0xc5a34a, [4, 2.6, 3], [0, 1.3, 0], { tag: 'engine', hp: 60 });
  generator.part(0x425e56, [0.3, 3, 0.3], [1, 3, 0], { tag: 'exhaust', hp: 20, supports: [core] });
  return Object.assign(generator.batch(), { core });
}
