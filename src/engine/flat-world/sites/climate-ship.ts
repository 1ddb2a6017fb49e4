import { Vec3 } from 'cannon-es';
import { Vector3 } from 'three';
import { clamp } from '../../../math/scalars';
import type { FlatPose, LandmarkContext } from '../../contracts/structure-context';
import { groundOf, seaOf } from '../../ground-frame/ground-of';
import { buildShipParts, type ShipCompartment } from '../../structures/frontier/ship-parts';
import { countStanding } from '../../structures/frontier/staged-rocket';
import { DestructibleStructure } from '../../structures/model/destructible-structure';
import { followBody, freeAwakeBody } from '../../structures/model/loose-structure';
import { applyWaterForce } from '../../structures/model/water-force';

export type ShipType = 'icebreaker' | 'cruiser';

const MASS = 350_000; // kg
const REACH = 240; // m: nearer to the player the ship floats, and a cruiser fires
/** Flooding per second: for each hole, and without a keel. */
const LEAK = 0.22;
const TORN = 2;
/** This many compartments lost, and the ship goes down. */
const FATAL = 4;
const FLOODED = 0.85;
const SINKING_LIFT = 0.08;
const DAMPING = 1.7; // per second
const RELOAD = 3.2; // s
const DAMAGE = 15;
/** Where the water carries the ship, in its own frame: [x, z] in m. */
const FLOATS = [
  [-4.5, -17],
  [-4.5, 17],
  [4.5, -17],
  [4.5, 17],
] as const;
/** A float feels the compartments this near, m. */
const FLOAT_REACH = 12;

const place = new Vec3();
const gravity = new Vector3();

/** Lies at its berth until somebody comes near; floods compartment by compartment, and sinks. */
export class ClimateShip extends DestructibleStructure {
  static override readonly className = 'ClimateShip';
  declare readonly ctx: LandmarkContext;

  shipType: ShipType;
  floating = false;
  sinking = false;
  /** Seconds until the cruiser may fire. */
  cool = 3;
  hulls: number[];
  compartments: ShipCompartment[];
  decks: number[];
  guns: number[];

  constructor(ctx: LandmarkContext, { x, z, yaw }: FlatPose, type: ShipType) {
    const name = type === 'icebreaker' ? 'ЛЕДОКОЛУ ОТПУСК' : 'КРЕЙСЕР РАЗОБРАН';
    super(ctx, { x, y: 0, z, yaw, kind: type, name, reward: 1200 });
    this.shipType = type;
    const { hulls, compartments, decks, guns = [] } = buildShipParts(this, type === 'icebreaker');
    this.hulls = hulls;
    this.compartments = compartments;
    this.decks = decks;
    this.guns = guns;
    this.landmark = true;
    this.batch();
  }

  /** The ship comes off its berth, once. */
  dynamic(): void {
    if (this.floating) return;
    this.floating = true;
    freeAwakeBody(this, MASS);
    this.body.linearDamping = 0.25;
    this.body.angularDamping = 0.5;
  }

  override update(dt: number): boolean {
    if (!this.alive) return false;
    const { ctx } = this;
    this.takeWater(dt);
    if (!this.floating && (this.sinking || ctx.player().distanceTo(this.pos) < REACH)) this.dynamic();
    if (this.floating) {
      this.float();
      followBody(this);
    }
    this.cool -= dt;
    if (this.shipType === 'cruiser' && !this.sinking) this.fight();
    return true;
  }

  override snapshot() {
    const compartments = this.compartments.map((compartment) => {
      const { z, flood } = compartment;
      return { z, holes: this.holesIn(compartment), flood };
    });
    const { floating, sinking, hulls } = this;
    return { ...super.snapshot(), floating, sinking, hulls: countStanding(this, hulls), compartments };
  }

  private holesIn({ skin }: ShipCompartment): number {
    return skin.length - countStanding(this, skin);
  }

  private takeWater(dt: number): void {
    let lost = 0;
    for (const compartment of this.compartments) {
      const isTorn = !this.parts.has(compartment.frame);
      compartment.flood = Math.min(1, compartment.flood + dt * (isTorn ? TORN : LEAK * this.holesIn(compartment)));
      if (isTorn || compartment.flood > FLOODED) lost++;
    }
    this.sinking = lost >= FATAL;
  }

  /** How much of the hull round a station still keeps the water out, 0..1. */
  private buoyancyAt(z: number): number {
    let sum = 0;
    let count = 0;
    for (const compartment of this.compartments) {
      if (Math.abs(compartment.z - z) > FLOAT_REACH) continue;
      sum += 1 - compartment.flood;
      count++;
    }
    return sum / count;
  }

  private float(): void {
    const { body, ctx } = this;
    const share = MASS / FLOATS.length;
    for (const [x, z] of FLOATS) {
      body.pointToWorldFrame(place.set(x, 0, z), place);
      const water = seaOf(ctx).water(place);
      if (!water) continue;
      const immersion = clamp(1 - 0.65 * water.signedDistance, 0, 2);
      const state = this.sinking ? SINKING_LIFT : 0.7 + 0.3 * this.buoyancyAt(z);
      const lift = share * groundOf(ctx).gravity(place, gravity).length() * immersion * state;
      applyWaterForce(body, place, water, lift, DAMPING * share * (ctx.surface ? Math.min(1, immersion) : 1));
    }
  }

  /** Each turret that is left fires when the player is in reach and in sight. */
  private fight(): void {
    const { ctx, g } = this;
    const player = ctx.player();
    if (this.cool >= 0 || !ctx.hostile() || player.distanceTo(this.pos) > REACH) return;
    this.cool = RELOAD;
    const target = this.worldUp(player).multiplyScalar(2.5).add(player);
    const self = ctx.surface && this;
    for (const id of this.guns) {
      const turret = this.parts.get(id);
      if (!turret) continue;
      const muzzle = new Vector3(0, 4.5, turret.m.position.z - 8).applyQuaternion(g.quaternion).add(g.position);
      if (ctx.sight(muzzle, target, self)) ctx.shoot(muzzle, target, DAMAGE, self);
    }
  }
}
