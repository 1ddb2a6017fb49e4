import { Vec3 } from 'cannon-es';
import { Vector3 } from 'three';
import { GRAVITY } from '../../../math/ballistics';
import { angleDifference, clamp } from '../../../math/scalars';
import { copyPoint, type Point3, type Triple } from '../../../math/vectors';
import type { BlastTarget, ExposureMap } from '../../contracts/game-entity';
import type { StructureContext } from '../../contracts/structure-context';
import { DestructibleStructure, type StructureSnapshot } from '../model/destructible-structure';
import { followFreeBody, freeBody } from '../model/loose-structure';
import { type AirshipParts, buildAirshipParts, ENVELOPE_HP } from './airship-parts';
import { trimAirship } from './airship-trim';

export type AirshipPhase = 'cruise' | 'leaking' | 'falling';

export interface AirshipOptions {
  /** Half the map's width and depth, m. */
  half?: number;
  halfZ?: number;
  seed?: number;
}

export interface AirshipSnapshot extends StructureSnapshot {
  phase: AirshipPhase;
  envelopeHp: number;
  envelopeMax: number;
  mass: number;
  velocity: Triple;
  /** Those that still run. */
  engines: number;
}

const NAME = 'ДИРИЖАБЛЬ / ДАЧНЫЙ АЭРОФЛОТ';
const ALTITUDE = 48; // m over its site
const ROOM_BELOW = 27; // m to the ground under it
const ROOM_AHEAD = 26;
const EDGE = 38; // m inside the map
const WIDEST_CIRCLE = 72; // m
const CIRCLING = 0.06; // rad/s
const MOST_LIFT = 1.5; // times its weight, with a whole envelope
const PROPELLER_SPIN = 16; // rad/s

const lift = new Vec3();
const lever = new Vec3();
const axis = new Vec3();
const local = new Vector3();

/** Circles over its site. Holes in the envelope cost lift: it sags, then sinks, and without one everything falls. */
export class Airship extends DestructibleStructure {
  static override readonly className = 'Airship';

  readonly air = true;
  readonly contractName = 'ДИРИЖАБЛЬ';
  /** The place on the map that goes with the ship. */
  readonly site: Point3;
  readonly half: number;
  readonly halfZ: number;
  readonly home: Vector3;
  /** Height of the envelope's middle over an even site, m. */
  readonly nominal: number;
  /** s */
  clock: number;
  phase: AirshipPhase = 'cruise';
  readonly hpMax = ENVELOPE_HP;
  readonly core: number;
  readonly gondola: number;
  readonly engines: readonly number[];
  readonly props: readonly number[];
  /** The centre of mass in the ship's frame, m. */
  readonly com: Vector3;

  constructor(ctx: StructureContext, site: Point3, { half = 240, halfZ = half, seed = 1 }: AirshipOptions = {}) {
    super(ctx, { x: site.x, y: site.y + ALTITUDE, z: site.z, kind: 'airship', name: NAME, reward: 650 });
    this.landmark = true;
    this.site = site;
    this.half = half;
    this.halfZ = halfZ;
    this.home = new Vector3(site.x, 0, site.z);
    this.nominal = site.y + ALTITUDE;
    this.clock = (seed % 31) * 0.1;
    const parts: AirshipParts = buildAirshipParts(this);
    this.core = parts.core;
    this.gondola = parts.gondola;
    this.engines = parts.engines;
    this.props = parts.props;
    this.radius = 20;
    this.hitR = 20;

    const { mass, centre } = this.balance();
    this.com = centre;
    this.body.allowSleep = false;
    freeBody(this, mass, centre);
    this.body.linearDamping = 0.06;
    this.body.angularDamping = 0.48;
    trimAirship(this);
    this.follow();
  }

  /** Its controls, before the physics step. */
  preStep(dt: number): void {
    if (!this.alive) return;
    this.clock += dt;
    const envelope = this.parts.get(this.core);
    if (!envelope) return;
    const share = clamp(envelope.hp / this.hpMax, 0, 1);
    this.phase = share < 0.68 ? 'falling' : share < 0.98 ? 'leaking' : 'cruise';
    this.steer(share);
  }

  override update(dt: number): boolean {
    if (!this.alive) return false;
    this.follow();
    for (const id of this.props) this.parts.get(id)?.m.rotateZ(PROPELLER_SPIN * dt);
    return true;
  }

  /** A round that struck it: all of it goes into the envelope. */
  hitDamage(damage: number): number {
    const envelope = this.parts.get(this.core);
    if (!this.alive || !envelope) return 0;
    this.hole(damage);
    this.settle();
    return damage;
  }

  /** A blast beside the envelope is felt, however far away the middle of it is. */
  override blastTargets(): BlastTarget[] {
    return super.blastTargets();
  }

  /** The envelope is far larger than the reach of most blasts: its nearest side counts, not its middle. */
  override blast(centre: Point3, radius: number, damage: number, exposures?: ExposureMap): void {
    const envelope = this.parts.get(this.core);
    if (envelope && damage > 0) {
      this.g.worldToLocal(local.copy(centre as Vector3));
      const outside = Math.max(0, Math.hypot(local.x / 6, local.y / 6, local.z / 19) - 1) * 5;
      if (outside < radius) this.hole(damage * (1 - outside / radius) * (exposures?.get(envelope) ?? 1));
    }
    super.blast(centre, radius, damage, exposures);
  }

  override snapshot(): AirshipSnapshot {
    const { phase, parts, core, hpMax, body, engines } = this;
    return {
      ...super.snapshot(),
      phase,
      envelopeHp: parts.get(core)?.hp ?? 0,
      envelopeMax: hpMax,
      mass: body.mass,
      velocity: body.velocity.toArray(),
      engines: engines.filter((id) => parts.has(id)).length,
    };
  }

  private hole(damage: number): void {
    const envelope = this.parts.get(this.core);
    if (!envelope) return;
    envelope.hp -= damage;
    if (envelope.hp <= 0) this.release(this.core, { x: 0, y: -1, z: 0 });
  }

  private balance(): { mass: number; centre: Vector3 } {
    const centre = new Vector3();
    let mass = 0;
    for (const { m, shape } of this.parts.values()) {
      if (!shape) continue;
      centre.addScaledVector(m.position, m.userData.debrisMass);
      mass += m.userData.debrisMass;
    }
    return { mass, centre: centre.divideScalar(mass) };
  }

  /** Lift, engines and rudders; `share` is what is left of the envelope. */
  private steer(share: number): void {
    const { body, com, ctx, half, halfZ, home } = this;
    const { mass, position, velocity, force, torque, angularVelocity: spin } = body;
    const circle = Math.min(WIDEST_CIRCLE, 0.19 * half);
    const turn = CIRCLING * this.clock;
    const x = clamp(home.x + Math.sin(turn) * circle, EDGE - half, half - EDGE);
    const z = clamp(home.z + Math.cos(turn) * circle, EDGE - halfZ, halfZ - EDGE);

    const ground = ctx.height as NonNullable<typeof ctx.height>;
    const height =
      Math.max(this.nominal, ground(position.x, position.z) + ROOM_BELOW, ground(x, z) + ROOM_AHEAD) + com.y;
    const wanted = GRAVITY + 0.5 * (height - position.y) - 0.9 * velocity.y;
    lift.set(0, mass * clamp(wanted, 0, GRAVITY * MOST_LIFT * share), 0);
    // The envelope pulls from above the centre of mass.
    lever.set(-com.x, -com.y, -com.z);
    body.applyForce(lift, body.vectorToWorldFrame(lever, lever));

    let power = 0;
    for (const id of this.engines) if (this.parts.has(id)) power += mass / this.engines.length;
    force.x += clamp(0.075 * (x - position.x) - 0.7 * velocity.x, -2, 2) * power;
    force.z += clamp(0.075 * (z - position.z) - 0.7 * velocity.z, -2, 2) * power;

    body.vectorToWorldFrame(Vec3.UNIT_Z, axis);
    const off = angleDifference(Math.atan2(x - position.x, z - position.z), Math.atan2(axis.x, axis.z));
    torque.y += mass * clamp(35 * off - 45 * spin.y, -50, 50);
    body.vectorToWorldFrame(Vec3.UNIT_Y, axis);
    axis.cross(Vec3.UNIT_Y, axis);
    torque.x += mass * (18 * axis.x - 9 * spin.x);
    torque.z += mass * (18 * axis.z - 9 * spin.z);
  }

  private follow(): void {
    followFreeBody(this, this.com);
    this.pos.copy(this.g.position);
    copyPoint(this.pos, this.site);
  }
}
