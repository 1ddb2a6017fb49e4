import { type Body, type Material, Sphere } from 'cannon-es';
import { type Group, Quaternion, Vector3 } from 'three';
import { MarkedBody, pointVelocity } from '../../../../engine/library';
import { turned } from '../../../../math/attitude';
import { copyPoint, copyRotation, type Point3, toQuadruple, toTriple } from '../../../../math/vectors';
import { CARGO_RADIUS } from './carrier-shape';
import type { VesicleCarrier } from './vesicle-carrier';

/** kg */
const CARGO_MASS = 260;
/** m/s, upwards and to its own side. */
const SPILL_SPEED = 1.2;
/** Up to `harmless` m/s a blow does nothing; one ball hurts one carrier once in `interval` s. */
const BLOW = { harmless: 5, base: 12, perSpeed: 12, most: 186, interval: 0.8 };

/** A carrier's load once it has fallen out. */
export class CargoBall {
  readonly id: string;
  readonly sourcePodId: string;
  readonly group: Group;
  readonly body: Body;
  active = true;
  landed = false;
  /** s */
  age = 0;
  /** When it last hurt a body, by that body's id. */
  private readonly pairs = new Map<number, number>();

  /** Where it hangs in the carrier, and as fast. */
  constructor(
    carrier: VesicleCarrier,
    place: number,
    readonly createdAt: number,
    { material, center }: { material: Material; center: Readonly<Point3> },
  ) {
    this.id = carrier.cargoIds[place]!;
    this.sourcePodId = carrier.id;
    this.group = carrier.look.cargo[place]!;
    const position = this.group.getWorldPosition(new Vector3());
    const velocity = pointVelocity(carrier.body, position, new Vector3())
      .addScaledVector(position.clone().sub(center).normalize(), SPILL_SPEED)
      .add(turned({ x: place === 0 ? -SPILL_SPEED : SPILL_SPEED, y: 0, z: 0 }, carrier.body.quaternion, new Vector3()));

    const body = new MarkedBody({ mass: CARGO_MASS, linearDamping: 0.012, angularDamping: 0.06, material });
    body.addShape(new Sphere(CARGO_RADIUS));
    copyPoint(position, body.position);
    copyRotation(this.group.getWorldQuaternion(new Quaternion()), body.quaternion);
    copyPoint(velocity, body.velocity);
    body.angularVelocity.set(0.5, 0.3, -0.4);
    this.body = body;
  }

  /** What a blow at this speed takes from a carrier, or 0. One that counts is remembered. */
  blowOn({ id }: Body, speed: number, time: number): number {
    if (speed <= BLOW.harmless || time - (this.pairs.get(id) ?? Number.NEGATIVE_INFINITY) < BLOW.interval) return 0;
    this.pairs.set(id, time);
    return Math.min(BLOW.most, BLOW.base + BLOW.perSpeed * (speed - BLOW.harmless));
  }

  follow(time: number): void {
    this.age = time - this.createdAt;
    this.group.position.copy(this.body.position);
    copyRotation(this.body.quaternion, this.group.quaternion);
  }

  state() {
    const { id, sourcePodId, active, landed, age, body } = this;
    return {
      ...{ id, sourcePodId, active, landed, age },
      bodyId: body.id,
      mass: CARGO_MASS,
      radius: CARGO_RADIUS,
      position: toTriple(body.position),
      velocity: toTriple(body.velocity),
      quaternion: toQuadruple(body.quaternion),
    };
  }
}
