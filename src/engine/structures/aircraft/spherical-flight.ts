/*
 * Flies the helicopter over a planet, where up differs from place to place and heights count from
 * the ground below. Each step asks the ground for the local up and moves along it. `carry` derives
 * the tank's linear and angular velocity from two successive poses, and `cargoVelocityAt` reads
 * them back for a point on the tank.
 */
import type { Body } from 'cannon-es';
import { type Object3D, Quaternion, Vector3 } from 'three';
import { fromLevel, levelled } from '../../../math/attitude';
import { clamp } from '../../../math/scalars';
import { copyPoint, type Point3 } from '../../../math/vectors';
import type { SphericalAirliftContext } from '../../contracts/world-context';
import { SphericalGround } from '../../ground-frame/spherical-ground';
import { CIRCLE_HEIGHT, CLIMB, FERRY_HEIGHT, type Flight, SINK, START_HEIGHT } from './flight';

/** m */
const CIRCLE = 100;
const CEILING = 180;
/** The tank is let go so far over its resting height. */
const DROP = 0.12;
const HEADING = 'КУРС — ВУЛКАН · ОРУДИЕ РАБОТАЕТ';

const up = new Vector3();
const goal = new Vector3();
const change = new Quaternion();

/** Over a planet: it follows the ground, and has no edge to keep to. */
export class SphericalFlight implements Flight {
  readonly ground: SphericalGround;
  readonly direction: Vector3;
  readonly destination: Vector3;
  readonly headings = { ferry: HEADING, orbit: HEADING };
  readonly circleHeight = CIRCLE_HEIGHT;
  /** m/s and rad/s: the body itself is only put from place to place. */
  readonly cargoVelocity = new Vector3();
  readonly cargoAngularVelocity = new Vector3();
  /**
   * Where the tank's body was at the last `carry`: the start of the next velocity measurement, and
   * the pivot for `cargoVelocityAt`.
   */
  private readonly cargo = new Vector3();

  constructor(
    private readonly ctx: SphericalAirliftContext,
    private readonly heli: Object3D,
  ) {
    const { surface, gate, summit } = ctx;
    this.ground = new SphericalGround(surface);
    this.ground.groundPoint(gate, START_HEIGHT, heli.position);
    // The helicopter has to be in place by now, as the heading is levelled against the up at its
    // position.
    this.direction = this.headingFrom(heli.position, summit);
    this.destination = this.headingFrom(summit, gate).multiplyScalar(CIRCLE).add(summit);
    this.ground.groundPoint(this.destination, FERRY_HEIGHT, this.destination);
  }

  height(): number {
    return this.ground.altitude(this.heli.position);
  }

  circlePoint(angle: number): Point3 {
    const { summit } = this.ctx;
    return fromLevel(this.ground.up(summit, up), CIRCLE * Math.sin(angle), 0, CIRCLE * Math.cos(angle), goal).add(
      summit,
    );
  }

  levelOf(): number {
    return 0;
  }

  levelBelow(): number {
    return 0;
  }

  rise(height: number, dt: number): void {
    this.leave(clamp(Math.min(CEILING, height) - this.height(), -SINK * dt, CLIMB * dt));
  }

  leave(metres: number): void {
    const { position } = this.heli;
    position.addScaledVector(this.ground.up(position, up), metres);
  }

  carry(tank: Body, attitude: Quaternion, _time: number, dt: number): void {
    const { heli, cargo } = this;
    // With dt 0 nothing is divided: the call only records a pose for the next one to measure from.
    if (dt > 0) {
      this.cargoVelocity.subVectors(tank.position, cargo).divideScalar(dt);
      const { x, y, z, w } = change.copy(heli.quaternion).invert().premultiply(attitude);
      // A quaternion and its negative are the same turn; |w| picks the short way, and a negative
      // length flips the axis to match. A quarter turn in 0.5 s gives about 3.14 rad/s.
      const angle = 2 * Math.atan2(this.cargoAngularVelocity.set(x, y, z).length(), Math.abs(w));
      this.cargoAngularVelocity.setLength((w < 0 ? -angle : angle) / dt);
    }
    cargo.copy(tank.position);
    heli.quaternion.copy(attitude);
    this.followTank();
  }

  setDown(tank: Body, place: Point3): void {
    // `place` must not be the vector that `circlePoint` returned: `goal` is overwritten before
    // `place` is added.
    const height = this.ctx.physics.rootOffset + DROP;
    copyPoint(this.ground.normal(place, goal).multiplyScalar(height).add(place), tank.position);
    this.followTank();
  }

  cargoVelocityAt(point: Point3, out: Vector3): Vector3 {
    return out.subVectors(point, this.cargo).crossVectors(this.cargoAngularVelocity, out).add(this.cargoVelocity);
  }

  private followTank(): void {
    const { physics, player } = this.ctx;
    physics.syncTank(player.t);
    physics.rootPosition(player.pos);
  }

  private headingFrom(from: Point3, to: Point3): Vector3 {
    const heading = levelled(new Vector3().subVectors(to, from), this.ground.up(from, up));
    // Straight above or below the goal no level direction is left, so a fixed one stands in.
    return heading.lengthSq() > 1e-8 ? heading.normalize() : fromLevel(up, 0, 0, 1, heading);
  }
}
