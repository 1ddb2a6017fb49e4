import { type Body, Vec3 } from 'cannon-es';
import type { TankClassId } from '../../../../src/catalogues/ids';
import { tankSpec } from '../../../../src/catalogues/tank-spec';
import type { Soil } from '../../../../src/engine/combat/tank/recovery-host';
import type { TerrainPhysics } from '../../../../src/engine/combat/tank/terrain-physics';
import { groundOf, STEP } from '../../physics/small-worlds';

export interface Controls {
  throttle?: number;
  steer?: number;
  brake?: boolean;
  soil?: Soil;
  /** Seconds for which it has been driving without getting anywhere. */
  stalled?: number;
}

export interface Start {
  x?: number;
  z?: number;
  /** Degrees; 0 looks along +z. */
  yaw?: number;
  tank?: TankClassId;
}

const DEGREES = 180 / Math.PI;

/** A tank on a piece of ground, and what its driver would notice. */
export class TestDrive {
  readonly physics: TerrainPhysics;
  readonly tank: Body;
  /** Since the start of the last `go`: m/s², degrees, seconds without any track on the ground. */
  hardest = 0;
  steepest = 0;
  longestFlight = 0;

  constructor(
    private readonly height: (x: number, z: number) => number = () => 0,
    { x = 0, z = 0, yaw = 0, tank = 'worker' }: Start = {},
  ) {
    this.physics = groundOf(height, 80);
    this.tank = this.physics.createTank({ x, y: height(x, z), z }, tankSpec(tank));
    this.standOnGround(x, z, yaw / DEGREES);
  }

  go(seconds: number, { throttle = 0, steer = 0, brake, soil, stalled }: Controls = {}): this {
    const before = this.tank.velocity.clone();
    this.hardest = 0;
    this.steepest = 0;
    this.longestFlight = 0;
    let flight = 0;
    for (let step = 0; step < Math.round(seconds / STEP); step++) {
      this.physics.drive(throttle, steer, brake, soil, STEP);
      this.physics.groundAssist(this.height, throttle, stalled);
      this.physics.step(STEP);
      this.hardest = Math.max(this.hardest, this.tank.velocity.distanceTo(before) / STEP);
      before.copy(this.tank.velocity);
      this.steepest = Math.max(this.steepest, Math.abs(this.pitch));
      const isFlying = this.physics.vehicle?.wheelInfos.every(({ isInContact }) => !isInContact);
      flight = isFlying ? flight + STEP : 0;
      this.longestFlight = Math.max(this.longestFlight, flight);
    }
    return this;
  }

  /** Forward, m/s. */
  get speed(): number {
    return this.axis(0, 0, 1).dot(this.tank.velocity);
  }

  /** Degrees; 0 looks along +z, 90 along +x. */
  get heading(): number {
    const { x, z } = this.axis(0, 0, 1);
    return Math.atan2(x, z) * DEGREES;
  }

  /** Degrees, nose up. */
  get pitch(): number {
    return Math.asin(this.axis(0, 0, 1).y) * DEGREES;
  }

  /** Degrees, the +x side up. */
  get roll(): number {
    return Math.asin(this.axis(1, 0, 0).y) * DEGREES;
  }

  /** How far the tank comes from where it is while it does something, m. */
  travel(act: () => void): number {
    const from = this.tank.position.clone();
    act();
    return this.tank.position.distanceTo(from);
  }

  private axis(x: number, y: number, z: number): Vec3 {
    return this.tank.quaternion.vmult(new Vec3(x, y, z));
  }

  /** As if it had been parked there: level with the ground, on its springs. */
  private standOnGround(x: number, z: number, yaw: number): void {
    const rise = (dx: number, dz: number): number => this.height(x + dx, z + dz) - this.height(x - dx, z - dz);
    const normal = new Vec3(-rise(1, 0) / 2, 1, -rise(0, 1) / 2);
    normal.normalize();
    const { position, quaternion } = this.tank;
    quaternion.setFromVectors(new Vec3(0, 1, 0), normal);
    const heading = quaternion.clone().setFromAxisAngle(new Vec3(0, 1, 0), yaw);
    quaternion.mult(heading, quaternion);
    position.set(x, this.height(x, z), z);
    position.addScaledVector(1.8, normal, position);
  }
}
