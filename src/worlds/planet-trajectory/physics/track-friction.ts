import { type Body, type ContactEquation, Quaternion, Vec3, type WheelInfo } from 'cannon-es';
import { DRIVE, holdTogether, TrackGrip } from '../../../engine/library';
import { hullForward, hullUp } from './hull-axes';

const forward = new Vec3();
const up = new Vec3();
const place = new Vec3();
const inverse = new Quaternion();

/** Where a quarter of the tank bears on the ground: with its wheel's ray, or with the soles nearest to that wheel. */
class TrackContact {
  ground: Body | null = null;
  /** N */
  load = 0;
  readonly point = new Vec3();
  readonly normal = new Vec3();
  readonly grip = new TrackGrip();

  clear(): void {
    this.ground = null;
    this.grip.ground = undefined;
    this.load = 0;
    this.point.setZero();
    this.normal.setZero();
  }
}

/** The grip of a tank's tracks on a planet. Springs and soles share its weight, and so share its drive and brakes. */
export class TrackFriction {
  /** Of the last step: the load on all contacts and on the soles alone (N), and how many contacts gripped. */
  normalLoad = 0;
  soleLoad = 0;
  contactCount = 0;
  /** One for each wheel's ray, then one for the soles of each. */
  private readonly contacts: readonly TrackContact[];
  private readonly grips: readonly TrackGrip[];

  constructor(
    private readonly chassis: Body,
    private readonly wheels: readonly WheelInfo[],
  ) {
    this.contacts = Array.from({ length: 2 * wheels.length }, () => new TrackContact());
    this.grips = this.contacts.map(({ grip }) => grip);
  }

  clear(): void {
    this.normalLoad = 0;
    this.soleLoad = 0;
    this.contactCount = 0;
    for (const contact of this.contacts) contact.clear();
  }

  /** After the solver and the springs. `wantedYaw` is the turn that the driver asks for, rad/s. */
  apply(soles: readonly ContactEquation[], wantedYaw: number, dt: number): void {
    const { chassis, wheels, contacts } = this;
    this.clear();
    this.readRays();
    this.readSoles(soles);
    hullForward(chassis, forward);
    for (let index = 0; index < contacts.length; index++) {
      const { ground, load, point, normal, grip } = contacts[index]!;
      this.normalLoad += load;
      if (load === 0 || !grip.begin(ground, point, normal, chassis, forward)) continue;
      this.contactCount++;
      const wheel = wheels[index % wheels.length]!;
      const share = load / (load + contacts[(index + wheels.length) % contacts.length]!.load);
      grip.mostAlong = DRIVE.grip.sphere.along * load * dt;
      grip.mostAcross = DRIVE.grip.sphere.across * load * dt;
      grip.brake = wheel.brake * share * dt;
      grip.run(chassis, -wheel.engineForce * share * dt, dt);
    }
    holdTogether(this.grips, chassis, hullUp(chassis, up), wantedYaw, dt);
  }

  private readRays(): void {
    const { wheels, contacts } = this;
    for (let index = 0; index < wheels.length; index++) {
      const { isInContact, raycastResult, suspensionForce } = wheels[index]!;
      if (!isInContact) continue;
      const contact = contacts[index]!;
      contact.ground = raycastResult.body;
      contact.load = Math.max(0, suspensionForce);
      contact.point.copy(raycastResult.hitPointWorld);
      contact.normal.copy(raycastResult.hitNormalWorld);
    }
  }

  /** The soles near one wheel act as one, at the mean of their points weighted by their forces. */
  private readSoles(soles: readonly ContactEquation[]): void {
    const { chassis, wheels, contacts } = this;
    chassis.quaternion.conjugate(inverse);
    for (const { bi, bj, ri, rj, ni, enabled, multiplier: force } of soles) {
      if (bi !== chassis || !enabled || force <= 0) continue;
      const contact = contacts[wheels.length + this.wheelNearest(inverse.vmult(ri, place))]!;
      contact.ground = bj;
      contact.load += force;
      bj.position.vadd(rj, place);
      contact.point.addScaledVector(force, place, contact.point);
      contact.normal.addScaledVector(-force, ni, contact.normal);
      this.soleLoad += force;
    }
    for (let index = wheels.length; index < contacts.length; index++) {
      const { load, point, normal } = contacts[index]!;
      if (load === 0) continue;
      point.scale(1 / load, point);
      normal.normalize();
    }
  }

  private wheelNearest({ x, z }: Vec3): number {
    let nearest = 0;
    let least = Number.POSITIVE_INFINITY;
    for (let index = 0; index < this.wheels.length; index++) {
      const mount = this.wheels[index]!.chassisConnectionPointLocal;
      const away = (mount.x - x) ** 2 + (mount.z - z) ** 2;
      if (away >= least) continue;
      least = away;
      nearest = index;
    }
    return nearest;
  }
}
