import { Body, Box, Vec3 } from 'cannon-es';
import { Vector3 } from 'three';
import { MarkedBody } from '../../../../engine/library';
import { attitudeOf } from '../../../../math/attitude';
import { copyPoint, copyRotation } from '../../../../math/vectors';
import type { TankRig } from '../../../../models/tanks/tank-rig';
import type { PlanetPhysics } from '../../../planet-trajectory';
import type { SphereWalker } from '../../surface/encounters/sphere-walker';
import type { RaiderMeasures } from './raider-measures';

/** Scenery to the player's chassis, and nothing to anything else. */
const FILTER = { collisionFilterGroup: 1, collisionFilterMask: 2 };
/** m */
const CLEARANCE = 0.004;
const WHEEL_RADIUS = 0.72;

const up = new Vector3();
const sole = new Vector3();
const radial = new Vector3();
const before = new Vector3();

/** Stands a raider on its tracks wherever it has driven, and takes its body along. */
export class RaiderChassis {
  readonly body = new MarkedBody({ mass: 0, type: Body.KINEMATIC, ...FILTER });
  /** m/s in the last step, and m in all. */
  speed = 0;
  travel = 0;
  inWorld = false;
  private readonly posedForward = new Vector3();

  constructor(
    private readonly physics: PlanetPhysics,
    private readonly rig: TankRig,
    private readonly measures: RaiderMeasures,
    readonly walker: SphereWalker,
  ) {
    for (const solid of measures.solids) {
      const half = copyPoint(solid.getSize(sole).multiplyScalar(0.5), new Vec3());
      this.body.addShape(new Box(half), copyPoint(solid.getCenter(sole), new Vec3()));
    }
    this.body.name = rig.g.name;
    this.pose(0);
    this.setSolid(true);
  }

  /** Outside the physics step only. */
  setSolid(solid: boolean): void {
    if (solid === this.inWorld) return;
    this.inWorld = solid;
    this.body.aabbNeedsUpdate = true;
    if (solid) this.physics.world.addBody(this.body);
    else this.physics.world.removeBody(this.body);
  }

  /** Before each step's driving. The physics has moved the body on with its last velocity: it goes back. */
  halt(): void {
    if (this.speed === 0 && this.body.velocity.isZero()) return;
    this.speed = 0;
    this.body.velocity.setZero();
    this.placeBody();
  }

  /** At a speed of 0 it only stands as it has turned. False when the way is barred. */
  drive(speed: number, dt: number): boolean {
    const moved = speed > 0 && this.walker.walk(speed, dt);
    if (moved) {
      this.speed = speed;
      this.travel += speed * dt;
    }
    if (moved || !this.posedForward.equals(this.walker.forward)) this.pose(dt);
    return moved || speed === 0;
  }

  private pose(dt: number): void {
    const { physics, rig, body } = this;
    const { n, forward } = this.walker;
    const { position, quaternion } = rig.g;
    before.copy(position);
    this.posedForward.copy(forward);
    attitudeOf(physics.normalTerrain(n, up), forward, quaternion);
    physics.surfacePoint(n, 0, position);
    let lift = -Infinity;
    for (const point of this.measures.solePoints) {
      sole.copy(point).applyQuaternion(quaternion).add(position);
      lift = Math.max(lift, -physics.groundDistance(sole) / Math.max(0.5, up.dot(physics.upAt(sole, radial))));
    }
    position.addScaledVector(up, lift + CLEARANCE);
    for (const wheel of rig.wheels) wheel.rotation.x = this.travel / WHEEL_RADIUS;
    if (dt > 0) copyPoint(before.subVectors(position, before).divideScalar(dt), body.velocity);
    this.placeBody();
  }

  private placeBody(): void {
    const { body, rig } = this;
    copyPoint(rig.g.position, body.position);
    copyRotation(rig.g.quaternion, body.quaternion);
    body.aabbNeedsUpdate = true;
  }
}
