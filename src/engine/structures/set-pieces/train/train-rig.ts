import {
  type Body,
  Box,
  ContactMaterial,
  Material,
  PointToPointConstraint,
  type RaycastVehicle,
  Vec3,
} from 'cannon-es';
import { clamp } from '../../../../math/scalars';
import type { BodyKit } from '../../../contracts/physics-host';
import { MarkedBody } from '../../../physics/bodies/marked-body';
import { SteadyVehicle } from '../../../physics/bodies/steady-vehicle';
import { guideCar, pullCar } from './rail-guide';
import type { Railway } from './railways';

/** One car as the physics knows it. */
export interface RigCar {
  readonly body: Body;
  readonly vehicle: RaycastVehicle;
  /** On the rails. */
  guided: boolean;
  wreck: boolean;
}

/** From the middle of one car to the middle of the next, m. */
const SPACING = 14;
const LOCOMOTIVE_MASS = 14000; // kg
const WAGON_MASS = 8500; // kg
/** Half the size of a car, m. */
const HALF = { x: 2.35, y: 1.25, z: 5.7 } as const;
/** Everything on rails; fences that let the railway pass don't meet it. */
const TRAIN_GROUP = 2;
const COUPLER_STRENGTH = 320000; // N
/** What each wheel resists with, N: hardly at all behind a running motor. */
const ROLLING = 600;
const DRAGGING = 18000;

/** One for all trains: a world never forgets a pair of materials. */
const STEEL = new Material('rail-car');
/** A car off the rails ploughs on for a good while. */
const GRINDING = { friction: 0.25, restitution: 0.1 } as const;
/** What leaving the rails does to it, per m/s: aside, about its up axis, and over. */
const SWERVE = { aside: 0.2, turn: 0.09, roll: 0.05 } as const;

const forward = new Vec3();
const right = new Vec3();
const velocity = new Vec3();
const lever = new Vec3();

/** A car's wheels carry it; the rails do the rest. */
class RailVehicle extends SteadyVehicle {
  constructor(
    chassisBody: Body,
    private readonly train: { readonly motor: boolean },
  ) {
    super(chassisBody);
    for (const z of [-4, 4]) {
      for (const x of [-1.65, 1.65]) {
        this.addWheel({
          chassisConnectionPointLocal: new Vec3(x, -1, z),
          radius: 0.72,
          suspensionRestLength: 0.5,
          suspensionStiffness: 65,
          dampingRelaxation: 5,
          dampingCompression: 6,
          maxSuspensionForce: 150000,
          maxSuspensionTravel: 0.45,
          frictionSlip: 2,
          rollInfluence: 0.1,
        });
      }
    }
  }

  override updateFriction(dt: number): void {
    const { chassisBody, wheelInfos } = this;
    const most = (this.train.motor ? ROLLING : DRAGGING) * dt;
    forward.set(0, 0, 1);
    chassisBody.quaternion.vmult(forward, forward);
    for (const { raycastResult } of wheelInfos) {
      if (!raycastResult.body) continue;
      raycastResult.hitPointWorld.vsub(chassisBody.position, lever);
      chassisBody.angularVelocity.cross(lever, velocity);
      chassisBody.velocity.vadd(velocity, velocity);
      const wanted = (-velocity.dot(forward) * chassisBody.mass) / wheelInfos.length;
      chassisBody.applyImpulse(forward.scale(clamp(wanted, -most, most), velocity), lever);
    }
  }
}

/** The bodies of a train: cars on rails, coupled nose to tail. */
export class TrainRig {
  /** The way it travels along the railway, 1 or −1. */
  readonly dir: number;
  /** What the motor aims at, m/s. */
  speed: number;
  /** Runs until the locomotive is destroyed. */
  motor = true;
  time = 0;
  readonly cars: RigCar[] = [];
  /** Between each car and the next; none where the coupler broke. */
  readonly joints: (PointToPointConstraint | undefined)[] = [];

  constructor(
    readonly physics: BodyKit,
    private readonly railway: Railway,
    { dir = 1, count = 4, speed = 11 } = {},
  ) {
    this.dir = dir;
    this.speed = speed;
    const { world } = physics;
    if (!world.getContactMaterial(STEEL, world.defaultMaterial)) {
      world.addContactMaterial(new ContactMaterial(STEEL, world.defaultMaterial, GRINDING));
    }
    for (let index = 0; index < count; index++) {
      const body = this.makeCar(index === 0 ? LOCOMOTIVE_MASS : WAGON_MASS);
      railway.place(body, SPACING * index, dir, speed);
      body.updateInertiaWorld(true);
      body.aabbNeedsUpdate = true;
      const vehicle = new RailVehicle(body, this);
      vehicle.addToWorld(physics.world);
      this.cars.push({ body, vehicle, guided: true, wreck: false });
    }
    this.cars.slice(1).forEach(({ body }, index) => {
      this.joints.push(this.couple(this.cars[index]!.body, body));
    });
  }

  /** The rails' part of a step, before the physics. */
  preStep(dt: number): void {
    this.time += dt;
    const { railway, dir } = this;
    let load = 0;
    let burden = 0;
    for (let index = this.cars.length - 1; index >= 0; index--) {
      const { body, guided } = this.cars[index]!;
      if (!guided) continue;
      const slope = guideCar(body, railway, dir);
      load += body.mass;
      burden += body.mass * slope;
      if (index === 0 && this.motor) pullCar(body, dir, this.speed, railway.isHilly ? burden : load * slope);
    }
  }

  /** Everything behind the coupler leaves the rails. False when it was broken already. */
  breakJoint(index: number): boolean {
    if (!this.uncouple(index)) return false;
    for (let behind = index + 1; behind < this.cars.length; behind++) this.derail(behind);
    return true;
  }

  /** From now on the car is a heavy box without wheels, which swerves the harder the faster it was. */
  derail(index: number): void {
    const car = this.cars[index];
    if (!car?.guided) return;
    const { world } = this.physics;
    car.guided = false;
    car.vehicle.removeFromWorld(world);
    world.addBody(car.body);
    car.body.allowSleep = true;
    car.body.wakeUp();
    swerve(car.body, index % 2 === 0 ? 1 : -1);
  }

  /** False when it was a wreck already. */
  destroy(index: number): boolean {
    const car = this.cars[index];
    if (!car || car.wreck) return false;
    car.wreck = true;
    if (index === 0) this.motor = false;
    this.breakJoint(index - 1);
    this.breakJoint(index);
    this.derail(index);
    return true;
  }

  /** Takes a car out of the world; the others stay as they are. */
  remove(index: number): void {
    const car = this.cars[index];
    if (!car) return;
    this.uncouple(index - 1);
    this.uncouple(index);
    if (car.guided) car.vehicle.removeFromWorld(this.physics.world);
    car.guided = false;
    this.physics.remove(car.body);
  }

  dispose(): void {
    for (const index of this.cars.keys()) this.remove(index);
  }

  private uncouple(index: number): boolean {
    const joint = this.joints[index];
    if (!joint) return false;
    this.physics.world.removeConstraint(joint);
    this.joints[index] = undefined;
    return true;
  }

  private makeCar(mass: number): Body {
    const body = new MarkedBody({
      mass,
      material: STEEL,
      linearDamping: 0.015,
      angularDamping: 0.3,
      allowSleep: false,
      collisionFilterGroup: TRAIN_GROUP,
    });
    const box = new Box(new Vec3(HALF.x, HALF.y, HALF.z));
    box.collisionFilterGroup = TRAIN_GROUP;
    body.addShape(box);
    body.blastTransmission = 0.18;
    return body;
  }

  /** Bars of half a gap each; the cars hang on them and don't touch. */
  private couple(front: Body, back: Body): PointToPointConstraint {
    const reach = SPACING / 2;
    const joint = new PointToPointConstraint(
      front,
      new Vec3(0, -0.55, -reach),
      back,
      new Vec3(0, -0.55, reach),
      COUPLER_STRENGTH,
    );
    joint.collideConnected = false;
    this.physics.world.addConstraint(joint);
    return joint;
  }
}

/** Couplers and momentum do the rest: the cars behind one another fold up. */
function swerve({ quaternion, velocity, angularVelocity }: Body, side: number): void {
  const speed = side * velocity.length();
  quaternion.vmult(Vec3.UNIT_X, right);
  quaternion.vmult(Vec3.UNIT_Z, forward);
  velocity.addScaledVector(SWERVE.aside * speed, right, velocity);
  angularVelocity.addScaledVector(-SWERVE.roll * speed, forward, angularVelocity);
  forward.cross(right, forward);
  angularVelocity.addScaledVector(SWERVE.turn * speed, forward, angularVelocity);
}
