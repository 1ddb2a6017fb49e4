import { Vec3 } from 'cannon-es';
import { Vector3 } from 'three';
import { levelled, signedAngle, turned } from '../../../math/attitude';
import { FORWARD, UP } from '../../../math/axes';
import { clamp } from '../../../math/scalars';
import { copyPoint, type Point3 } from '../../../math/vectors';
import type { BlastTarget, ExposureMap } from '../../contracts/game-entity';
import type { StructureContext } from '../../contracts/structure-context';
import { groundOf } from '../../ground-frame/ground-of';
import { addScaled } from '../../physics/vectors';
import { DestructibleStructure } from '../model/destructible-structure';
import { followFreeBody, freeBody } from '../model/loose-structure';
import { buildAirshipParts, ENVELOPE_HP } from './airship-parts';
import { trimAirship } from './airship-trim';

type AirshipPhase = 'cruise' | 'leaking' | 'falling';

/** Writes the place that the ship heads for into `target`, and answers how far it is to climb, m. */
export type AirshipCourse = (ship: Airship, target: Vector3) => number;

interface AirshipOptions {
  /** Half the map's width and depth, m. */
  half?: number;
  halfZ?: number;
  seed?: number;
  /** A spherical world has to bring one. */
  course?: AirshipCourse;
}

const NAME = 'ДИРИЖАБЛЬ / ДАЧНЫЙ АЭРОФЛОТ';
const ALTITUDE = 48; // m over its site
const ROOM_BELOW = 27; // m to the ground under it
const ROOM_AHEAD = 26;
const EDGE = 38; // m inside the map
const WIDEST_CIRCLE = 72; // m
const CIRCLING = 0.06; // rad/s
const MOST_LIFT = 1.5; // times its weight, with a whole envelope
const MOST_THRUST = 2; // m/s²
const PROPELLER_SPIN = 16; // rad/s

const lift = new Vec3();
const lever = new Vec3();
const up = new Vector3();
const goal = new Vector3();
const way = new Vector3();
const local = new Vector3();

const overFlatMap: AirshipCourse = (ship, target) => {
  const { position } = ship.body;
  const { x, z } = ship.circlePoint(target);
  const ground = ship.ctx.height;
  return ship.cruiseHeight(ground?.(position.x, position.z) ?? 0, ground?.(x, z) ?? 0) - position.y;
};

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
  private readonly course: AirshipCourse;

  constructor(
    ctx: StructureContext,
    site: Point3,
    { half = 240, halfZ = half, seed = 1, course }: AirshipOptions = {},
  ) {
    if (ctx.surface && !course) throw new Error('Airship: a spherical world needs a course');
    super(ctx, { x: site.x, y: site.y + ALTITUDE, z: site.z, kind: 'airship', name: NAME, reward: 650 });
    this.landmark = true;
    this.course = course ?? overFlatMap;
    this.site = site;
    this.half = half;
    this.halfZ = halfZ;
    this.home = new Vector3(site.x, 0, site.z);
    this.nominal = site.y + ALTITUDE;
    this.clock = (seed % 31) * 0.1;
    const parts = buildAirshipParts(this);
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

  /** All parts', for the hit report: a blow wears down the envelope, and a round that goes through a part that part. */
  get hp(): number {
    return [...this.parts.values()].reduce((sum, { hp }) => sum + hp, 0);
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

  /** Where it is due on its circle now, in the flat map's coordinates and at height 0. */
  circlePoint(out: Vector3): Vector3 {
    const { half, halfZ, home } = this;
    const circle = Math.min(WIDEST_CIRCLE, 0.19 * half);
    const turn = CIRCLING * this.clock;
    const x = clamp(home.x + Math.sin(turn) * circle, EDGE - half, half - EDGE);
    return out.set(x, 0, clamp(home.z + Math.cos(turn) * circle, EDGE - halfZ, halfZ - EDGE));
  }

  /** The height that its centre of mass is to have, by the ground's under it and under its target, m. */
  cruiseHeight(below: number, ahead: number): number {
    return Math.max(this.nominal, below + ROOM_BELOW, ahead + ROOM_AHEAD) + this.com.y;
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

  override snapshot() {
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
    if (envelope.hp <= 0) this.release(this.core, this.worldUp().negate());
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
    const { body, com, ctx } = this;
    const { mass, position, quaternion, velocity, force, torque, angularVelocity: spin } = body;
    const climb = this.course(this, goal);
    const ground = groundOf(ctx);
    const gravity = ground.gravity(position, up).length();
    const wanted = gravity + 0.5 * climb - 0.9 * ground.up(position, up).dot(velocity);
    copyPoint(way.copy(up).multiplyScalar(mass * clamp(wanted, 0, gravity * MOST_LIFT * share)), lift);
    // The envelope pulls from above the centre of mass.
    lever.set(-com.x, -com.y, -com.z);
    body.applyForce(lift, body.vectorToWorldFrame(lever, lever));

    let power = 0;
    for (const id of this.engines) if (this.parts.has(id)) power += mass / this.engines.length;
    levelled(goal.sub(position), up);
    levelled(way.copy(goal).multiplyScalar(0.075).addScaledVector(velocity, -0.7), up);
    if (ctx.surface) way.clampLength(0, MOST_THRUST);
    else way.clampScalar(-MOST_THRUST, MOST_THRUST);
    addScaled(force, way, power);

    const off = signedAngle(turned(FORWARD, quaternion, way), goal, up);
    addScaled(torque, up, mass * clamp(35 * off - 45 * up.dot(spin), -50, 50));
    turned(UP, quaternion, way).cross(up).multiplyScalar(18).addScaledVector(spin, -9);
    addScaled(torque, levelled(way, up), mass);
  }

  private follow(): void {
    followFreeBody(this, this.com);
    this.pos.copy(this.g.position);
    copyPoint(this.pos, this.site);
  }
}
