import { type Body, Box, type RaycastVehicle, Vec3 } from 'cannon-es';
import { Vector3 } from 'three';
import type { RoadVehicleSpec } from '../../../catalogues/road-vehicles';
import { levelled, signedAngle, turned } from '../../../math/attitude';
import { FORWARD } from '../../../math/axes';
import { angleDifference, clamp } from '../../../math/scalars';
import { copyRotation, type Point3 } from '../../../math/vectors';
import type { Pose, VehicleContext } from '../../contracts/structure-context';
import { groundOf } from '../../ground-frame/ground-of';
import { MarkedBody } from '../../physics/bodies/marked-body';
import { SteadyVehicle } from '../../physics/bodies/steady-vehicle';
import { addScaled } from '../../physics/vectors';

const WHEEL_DROP = 0.45; // m from the centre of the chassis down to where the springs hang
const SPRING = 0.5; // m, unloaded
const MOST_STEERING = 0.45; // rad
/** From the side of the chassis out to where the springs hang, m. */
const TRACK = { flat: -0.35, spherical: 0.06 } as const;
const FRONT_WHEELS = 2;

const STALLED_SPEED = 0.5; // m/s
const PATIENCE = 1.5; // s
const BACKING_SPEED = 2.5; // m/s
const BACKING_TIME = 2.5; // s
const DETOUR_TIME = 4; // s
const DETOUR_TURN = 0.9; // rad

const forward = new Vector3();
const up = new Vector3();
const way = new Vector3();

/** From the ground up to the centre of a chassis that stands on unloaded springs, m. */
export function rideHeight({ wheelRadius }: RoadVehicleSpec): number {
  return WHEEL_DROP + SPRING + wheelRadius;
}

/** A vehicle on springs that can be pushed, rammed and overturned. */
export class VehicleRig {
  readonly body: Body;
  readonly vehicle: RaycastVehicle;
  /** s without getting on, and s left of backing out and of passing. */
  private stalled = 0;
  private backing = 0;
  private detour = 0;
  private side = 1;

  /** The pose is that of the model: on the ground, as the ground lies. */
  constructor(
    private readonly ctx: VehicleContext,
    { position, quaternion }: Pose,
    private readonly spec: RoadVehicleSpec,
  ) {
    const { mass, width, height, length } = spec;
    this.body = new MarkedBody({ mass, linearDamping: 0.05, angularDamping: 0.45 });
    this.body.addShape(new Box(new Vec3(width / 2, height / 2, length / 2)));
    this.addRoof();
    copyRotation(quaternion, this.body.quaternion);
    this.body.vectorToWorldFrame(new Vec3(0, rideHeight(spec), 0), this.body.position);
    this.body.position.vadd(new Vec3(position.x, position.y, position.z), this.body.position);
    this.body.updateInertiaWorld(true);
    this.body.crushMass = mass;
    this.vehicle = new SteadyVehicle(this.body);
    this.addWheels();
    this.vehicle.addToWorld(ctx.physics.world);
  }

  /**
   * One step towards a place; a vehicle whose wheels hang in the air is left to itself. True when it finds no way on and
   * had better turn round.
   */
  drive(target: Point3, speed: number, dt: number): boolean {
    const { body, vehicle, spec } = this;
    if (!vehicle.wheelInfos.some((wheel) => wheel.raycastResult.body)) return false;
    const hasStalled = this.findWay(dt);
    const ground = groundOf(this.ctx);
    ground.up(body.position, up);
    turned(FORWARD, body.quaternion, forward);
    const bearing = signedAngle(forward, way.subVectors(target, body.position), up);
    const aside = this.detour > 0 ? this.side * DETOUR_TURN : 0;
    const error = angleDifference(bearing + aside, 0);
    const wanted = this.backing > 0 ? -BACKING_SPEED : speed * Math.max(0.15, 1 - 0.55 * Math.abs(error));
    // Uphill the engine also carries the weight.
    const slope = -ground.gravity(body.position, way).dot(forward);
    const push = clamp((wanted - forward.dot(body.velocity)) * 1.5, -4, 4.5) + slope;
    // A level push would not hold it on a planet's steep shores.
    addScaled(body.force, this.ctx.surface ? forward : levelled(forward, up), push * spec.mass);
    addScaled(body.torque, up, clamp(18 * error - 8 * up.dot(body.angularVelocity), -18, 18) * spec.mass);
    body.wakeUp();
    const steering = clamp(this.backing > 0 ? -error : error, -MOST_STEERING, MOST_STEERING);
    for (let wheel = 0; wheel < FRONT_WHEELS; wheel++) vehicle.setSteeringValue(steering, wheel);
    // At a shore there is nothing to pass; anything else it tries on both sides.
    return hasStalled && (speed === 0 || this.side > 0);
  }

  dispose(): void {
    this.ctx.physics.remove(this.body);
    this.vehicle.removeFromWorld(this.ctx.physics.world);
  }

  /** Light beside the chassis: the vehicle turns as if it had none. */
  private addRoof(): void {
    const { body, spec } = this;
    const inertia = body.inertia.clone();
    for (const { size, position } of spec.roof) {
      const [x, y, z] = position;
      body.addShape(new Box(new Vec3(...size).scale(0.5)), new Vec3(x, y - rideHeight(spec), z));
    }
    body.inertia.copy(inertia);
    body.invInertia.set(1 / inertia.x, 1 / inertia.y, 1 / inertia.z);
  }

  /** Stopped by a tree or a wall, it backs out and passes, next time on the other side. */
  private findWay(dt: number): boolean {
    if (this.backing > 0) {
      this.backing -= dt;
      if (this.backing <= 0) this.detour = DETOUR_TIME;
      return false;
    }
    this.detour -= dt;
    this.stalled = this.body.velocity.length() < STALLED_SPEED ? this.stalled + dt : 0;
    if (this.stalled < PATIENCE) return false;
    this.stalled = 0;
    this.backing = BACKING_TIME;
    this.side = -this.side;
    return true;
  }

  private addWheels(): void {
    const { mass, width, wheelRadius, axles } = this.spec;
    const track = width / 2 + (this.ctx.surface ? TRACK.spherical : TRACK.flat);
    for (const z of axles) {
      for (const side of [-1, 1]) {
        this.vehicle.addWheel({
          radius: wheelRadius,
          chassisConnectionPointLocal: new Vec3(side * track, -WHEEL_DROP, z),
          suspensionRestLength: SPRING,
          suspensionStiffness: 45,
          dampingRelaxation: 4,
          dampingCompression: 5,
          maxSuspensionForce: 12 * mass,
          maxSuspensionTravel: 0.5,
          frictionSlip: 2.8,
          rollInfluence: 0.15,
        });
      }
    }
  }
}
