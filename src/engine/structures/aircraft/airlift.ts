import { Body, Vec3 } from 'cannon-es';
import { Vector3 } from 'three';
import { angleDifference, clamp } from '../../../math/scalars';
import type { PointXZ, Triple } from '../../../math/vectors';
import type { HelicopterCarrier } from '../../contracts/sub-world';
import type {
  AirliftButtons,
  AirliftCommands,
  AirliftContext,
  LandingPlace,
  SurfaceAirlift,
} from '../../contracts/world-context';
import { updateSlingCables } from './sling-cables';

export type AirliftPhase = 'ferry' | 'orbit' | 'manual' | 'landing' | 'ground';

export interface AirliftState extends Record<string, unknown> {
  active: boolean;
  phase: AirliftPhase;
  /** s */
  time: number;
  position: Triple;
  yaw: number;
  /** Ids of the scene objects. */
  helicopter: number;
  cables: number;
  cargo: Triple;
}

const HEADINGS: Readonly<Record<AirliftPhase, string>> = {
  ferry: 'КУРС — ВУЛКАН',
  orbit: 'БОЕВОЙ КРУГ · СТРЕЛЯЙ ИЗ ТАНКА',
  manual: 'ПИЛОТИРУЕШЬ ПОГРУЗЧИК',
  landing: 'ЗАХОД НА ПОСАДКУ',
  ground: 'ЗАХОД НА ПОСАДКУ',
};

/** Lengths in m, speeds in m/s, turns in rad/s. */
const START_HEIGHT = 30;
const CIRCLE = 135;
const CIRCLING = 0.095;
const OVER_SUMMIT = 52;
const CEILING = 270;
const EDGE = 25;
const CIRCLE_EDGE = 35;
const ARRIVED = 12;
const FERRY_SPEED = 25;
const CIRCLE_SPEED = 18;
const APPROACH_SPEED = 22;
const MANUAL_SPEED = 22;
const MANUAL_TURN = 0.85;
const TURN = 0.9;
const CLIMB = 14;
const SINK = 12;
const LEAVING_CLIMB = 5;
const LEAST_HEIGHT = 20;
const APPROACH_HEIGHT = 38;
/** Over the ground while the tank touches it. */
const SET_DOWN_HEIGHT = 9.65;
const SET_DOWN_REACHED = 9.8;
const ROTOR_SPIN = 31;
const TAIL_SPIN = 40;
/** From the helicopter down to the chassis body, and from there down to the tank's model. */
const SLING = 7.85;
const MODEL_BELOW = 1.8;
const BODY_OVER_GROUND = 1.9;

const goal = { x: 0, z: 0 };

/**
 * The helicopter that has the tank on its sling: it flies to the summit and circles there as a gun platform, unless the
 * player takes over or asks to be set down. Afterwards it climbs away.
 */
export class Airlift implements SurfaceAirlift, AirliftCommands {
  active = true;
  phase: AirliftPhase = 'ferry';
  userAimed = false;
  /** s */
  time = 0;
  /** 0 looks along +z. */
  yaw: number;
  /** The helicopter's own place. */
  readonly position: Vector3;
  orbitAngle: number;
  readonly destination: Vector3;
  landing?: LandingPlace;
  private readonly tank: Body;
  private readonly savedType: Body['type'];
  private altitudeInput = 0;
  private eDown = false;

  constructor(
    private readonly ctx: AirliftContext,
    private readonly assets: HelicopterCarrier,
    private readonly panel: AirliftButtons,
  ) {
    const { scene, physics, gate, summit, touch } = ctx;
    if (!physics.tank) throw new Error('Airlift: there is no tank to carry');
    this.tank = physics.tank;
    this.savedType = this.tank.type;
    this.yaw = assets.heading;
    scene.add(assets.heli, assets.cables);
    assets.cables.visible = true;
    this.position = assets.heli.position.set(gate.x, START_HEIGHT, gate.z);

    const dx = gate.x - summit.x;
    const dz = gate.z - summit.z;
    const distance = Math.hypot(dx, dz) || 1;
    this.orbitAngle = Math.atan2(dx, dz);
    this.destination = new Vector3(
      summit.x + (CIRCLE * dx) / distance,
      summit.y + 50,
      summit.z + (CIRCLE * dz) / distance,
    );
    // It keeps its mass: the tracks still reckon with it while they touch the ground.
    this.tank.type = Body.KINEMATIC;
    panel.open(this, touch);
    this.pose();
  }

  /** One fixed step, before the physics step. */
  update(dt: number): void {
    const { assets, position, panel } = this;
    this.time += dt;
    assets.rotor.rotateY(ROTOR_SPIN * dt);
    assets.tailRotor.rotateX(TAIL_SPIN * dt);
    if (!this.active) {
      position.y = Math.max(position.y, Math.min(CEILING, position.y + LEAVING_CLIMB * dt));
      return;
    }
    const climb = this.takeOrders();
    const wanted = this.fly(dt, climb);
    this.rise(wanted, dt);
    if (this.hasTouchedDown()) {
      this.completeLanding();
      return;
    }
    this.pose();
    if (!this.userAimed && (this.phase === 'ferry' || this.phase === 'orbit')) this.ctx.trackAim();
    panel.heading(HEADINGS[this.phase]);
  }

  isPaused(): boolean {
    return this.ctx.paused();
  }

  switchPilot(): void {
    this.phase = this.phase === 'manual' ? 'orbit' : 'manual';
  }

  changeHeight(direction: number): void {
    this.altitudeInput = direction;
  }

  land(): boolean {
    if (!this.active || this.phase === 'landing') return false;
    // The search for a place may fail, and then the flight goes on as it was.
    this.landing = this.ctx.landing();
    this.phase = 'landing';
    this.ctx.message('ИДЁМ НА ПОСАДКУ. ОРУДИЕ ОСТАЁТСЯ У ТЕБЯ.');
    return true;
  }

  /** Turns towards the target and flies ahead; returns how far it was. */
  moveToward({ x, z }: PointXZ, dt: number, speed: number): number {
    const { position } = this;
    const dx = x - position.x;
    const dz = z - position.z;
    const distance = Math.hypot(dx, dz);
    if (distance < 0.5) return distance;
    const turn = angleDifference(Math.atan2(dx, dz), this.yaw);
    this.yaw += clamp(turn, -TURN * dt, TURN * dt);
    this.advance(Math.min(distance, speed * dt) * Math.max(0, Math.cos(turn)));
    return distance;
  }

  /** Puts helicopter, tank and cables where they belong. */
  pose(): void {
    const { assets, tank, position, yaw, ctx } = this;
    assets.heli.rotation.set(0.012 * Math.sin(1.8 * this.time), yaw, 0);
    tank.position.set(position.x, position.y - SLING, position.z);
    tank.quaternion.setFromAxisAngle(Vec3.UNIT_Y, yaw);
    this.calmTank();
    const { g } = ctx.player.t;
    g.position.set(position.x, position.y - SLING - MODEL_BELOW, position.z);
    g.quaternion.set(tank.quaternion.x, tank.quaternion.y, tank.quaternion.z, tank.quaternion.w);
    updateSlingCables(assets, g);
  }

  completeLanding(): void {
    const { tank, landing, assets, ctx } = this;
    this.release();
    this.phase = 'ground';
    if (landing) tank.position.set(landing.x, landing.y + BODY_OVER_GROUND, landing.z);
    this.calmTank();
    assets.cables.visible = false;
    ctx.message('СТРОПЫ ОТЦЕПЛЕНЫ. ТАНК НА ЗЕМЛЕ.');
  }

  /** The tank goes elsewhere: the flight ends where it is. */
  stow(): void {
    if (this.active) this.release();
  }

  state(): AirliftState {
    const { active, phase, time, position, yaw, assets, tank } = this;
    return {
      active,
      phase,
      time,
      position: position.toArray(),
      yaw,
      helicopter: assets.heli.id,
      cables: assets.cables.id,
      cargo: tank.position.toArray(),
    };
  }

  /** Reads the player's hands; returns whether he wants to climb (1) or to sink (−1). */
  private takeOrders(): number {
    const { ctx } = this;
    const keys = ctx.keys();
    const climb = keys.Space ? 1 : keys.KeyQ ? -1 : this.altitudeInput;
    if (keys.KeyE && !this.eDown) this.land();
    this.eDown = keys.KeyE === true;
    const { throttle, steer } = ctx.input();
    const isFlying = Math.abs(throttle) + Math.abs(steer) > 0.05 || climb !== 0;
    if (isFlying && this.phase !== 'landing') this.phase = 'manual';
    return climb;
  }

  /** Moves over the map and returns the height that the phase asks for. */
  private fly(dt: number, climb: number): number {
    const { ctx, position } = this;
    const { summit, half, halfZ } = ctx;
    if (this.phase === 'manual') {
      const { throttle, steer } = ctx.input();
      this.yaw += MANUAL_TURN * steer * dt;
      this.advance(throttle * MANUAL_SPEED * dt);
      return position.y + CLIMB * climb * dt;
    }
    if (this.phase === 'landing') return this.approach(dt);
    if (this.phase === 'ferry') {
      if (this.moveToward(this.destination, dt, FERRY_SPEED) < ARRIVED) this.phase = 'orbit';
    } else {
      this.orbitAngle += CIRCLING * dt;
      goal.x = clamp(summit.x + CIRCLE * Math.sin(this.orbitAngle), CIRCLE_EDGE - half, half - CIRCLE_EDGE);
      goal.z = clamp(summit.z + CIRCLE * Math.cos(this.orbitAngle), CIRCLE_EDGE - halfZ, halfZ - CIRCLE_EDGE);
      this.moveToward(goal, dt, CIRCLE_SPEED);
    }
    return summit.y + OVER_SUMMIT;
  }

  /** High until it is over the place, then straight down. */
  private approach(dt: number): number {
    const { ctx, position } = this;
    const place = this.landing as LandingPlace;
    if (this.moveToward(place, dt, APPROACH_SPEED) <= 5) return place.y + SET_DOWN_HEIGHT;
    return Math.max(ctx.height(position.x, position.z), place.y) + APPROACH_HEIGHT;
  }

  private rise(wanted: number, dt: number): void {
    const { ctx, position, phase } = this;
    position.x = clamp(position.x, EDGE - ctx.half, ctx.half - EDGE);
    position.z = clamp(position.z, EDGE - ctx.halfZ, ctx.halfZ - EDGE);
    const clearance = phase === 'landing' ? SET_DOWN_HEIGHT : LEAST_HEIGHT;
    const height = Math.max(wanted, ctx.height(position.x, position.z) + clearance);
    position.y = Math.min(CEILING, position.y + clamp(height - position.y, -SINK * dt, CLIMB * dt));
  }

  private hasTouchedDown(): boolean {
    const { landing, phase, position, ctx } = this;
    if (phase !== 'landing' || !landing) return false;
    const away = Math.hypot(landing.x - position.x, landing.z - position.z);
    // On a slope the ground beside the place may be the higher one.
    const ground = Math.max(landing.y, ctx.height(position.x, position.z));
    return away < 1 && position.y <= ground + SET_DOWN_REACHED;
  }

  private advance(distance: number): void {
    this.position.x += Math.sin(this.yaw) * distance;
    this.position.z += Math.cos(this.yaw) * distance;
  }

  private calmTank(): void {
    const { tank } = this;
    tank.velocity.setZero();
    tank.angularVelocity.setZero();
    tank.aabbNeedsUpdate = true;
    tank.wakeUp();
  }

  private release(): void {
    this.active = false;
    this.tank.type = this.savedType;
    this.panel.close();
  }
}
