/*
 * Keeps a helicopter and the tank slung under it within a flat map, with heights as plain world y.
 * The constructor puts the helicopter over the gate and fixes where the ferry ends; `rise` and
 * `leave` then change its height, while `carry` and `setDown` place the tank. `rise` also pulls x
 * and z back inside the edges, so it belongs after any sideways step.
 */
import type { Body } from 'cannon-es';
import { type Object3D, type Quaternion, Vector3 } from 'three';
import { clamp } from '../../../math/scalars';
import type { Point3 } from '../../../math/vectors';
import type { FlatAirliftContext } from '../../contracts/world-context';
import { FlatGround } from '../../ground-frame/flat-ground';
import { CIRCLE_HEIGHT, CLIMB, FERRY_HEIGHT, type Flight, SINK, START_HEIGHT } from './flight';

/** m */
const CIRCLE = 135;
const CEILING = 270;
const EDGE = 25;
const CIRCLE_EDGE = 35;
const MODEL_BELOW = 1.8;
const BODY_OVER_GROUND = 1.9;

const goal = new Vector3();

/** Over the flat map: at a height over the sea, and inside the map's edges. */
export class FlatFlight implements Flight {
  readonly ground: FlatGround;
  readonly direction: Vector3;
  readonly destination: Vector3;
  readonly headings = { ferry: 'КУРС — ВУЛКАН', orbit: 'БОЕВОЙ КРУГ · СТРЕЛЯЙ ИЗ ТАНКА' };
  readonly circleHeight: number;

  constructor(
    private readonly ctx: FlatAirliftContext,
    private readonly heli: Object3D,
    heading: number,
  ) {
    const { gate, summit } = ctx;
    this.ground = new FlatGround({ height: (x, z) => ctx.height(x, z) });
    heli.position.set(gate.x, START_HEIGHT, gate.z);
    this.direction = new Vector3(Math.sin(heading), 0, Math.cos(heading));
    // Flattening before the length is set keeps the horizontal radius at a full 135 m. With the
    // summit at y 40 the place lies 135 m out towards the gate, at y 90.
    this.destination = new Vector3().subVectors(gate, summit).setY(0).setLength(CIRCLE).setY(FERRY_HEIGHT).add(summit);
    this.circleHeight = summit.y + CIRCLE_HEIGHT;
  }

  height(): number {
    return this.heli.position.y;
  }

  circlePoint(angle: number): Point3 {
    const { summit, half, halfZ } = this.ctx;
    goal.x = clamp(summit.x + CIRCLE * Math.sin(angle), CIRCLE_EDGE - half, half - CIRCLE_EDGE);
    goal.z = clamp(summit.z + CIRCLE * Math.cos(angle), CIRCLE_EDGE - halfZ, halfZ - CIRCLE_EDGE);
    return goal;
  }

  levelOf({ y }: Point3): number {
    return y;
  }

  levelBelow(): number {
    const { x, z } = this.heli.position;
    return this.ctx.height(x, z);
  }

  rise(height: number, dt: number): void {
    const { position } = this.heli;
    const { half, halfZ } = this.ctx;
    position.x = clamp(position.x, EDGE - half, half - EDGE);
    position.z = clamp(position.z, EDGE - halfZ, halfZ - EDGE);
    // At y 40 with 50 wanted and dt 0.1, the missing 10 m are cut to 1.4, so it ends at 41.4.
    position.y = Math.min(CEILING, position.y + clamp(height - position.y, -SINK * dt, CLIMB * dt));
  }

  leave(metres: number): void {
    const { position } = this.heli;
    // The outer max keeps a helicopter that is already over the ceiling from being pulled down to
    // it.
    position.y = Math.max(position.y, Math.min(CEILING, position.y + metres));
  }

  carry(tank: Body, attitude: Quaternion, time: number): void {
    const { x, z } = this.direction;
    // The helicopter takes only its heading and a slight sway; `attitude` goes to the tank's model
    // alone.
    this.heli.rotation.set(0.012 * Math.sin(1.8 * time), Math.atan2(x, z), 0);
    const { g } = this.ctx.player.t;
    g.position.copy(tank.position).y -= MODEL_BELOW;
    g.quaternion.copy(attitude);
  }

  setDown(tank: Body, { x, y, z }: Point3): void {
    tank.position.set(x, y + BODY_OVER_GROUND, z);
  }

  cargoVelocityAt(_point: Point3, out: Vector3): Vector3 {
    return out.set(0, 0, 0);
  }
}
