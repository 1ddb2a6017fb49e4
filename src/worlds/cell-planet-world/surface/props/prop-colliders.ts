import { type Quaternion, Vector3 } from 'three';
import { type CollideEvent, contactPointOn } from '../../../../engine/library';
import { emptyList } from '../../../../math/lists';
import type { CompoundBox } from '../colliders/compound-boxes';
import { PoseMotion } from '../pose-motion';
import type { CellProp } from './cell-prop';
import { simpleShape } from './prop-pieces';

/** Something heavier (kg) and faster (m/s) rams a prop, at most once in the pause (s). */
const RAM = { mass: 200, speed: 2.2, pause: 0.6, harmlessSpeed: 1, damagePerSpeed: 20 };

/** Squared, of the props that are being sorted. */
const distances: number[] = [];

/** The collider descriptor of a standing prop. */
export class PropCollider {
  readonly type = 'compound';
  readonly id: string;
  readonly ownerId: string;
  readonly targetId: string;
  readonly position: Vector3;
  readonly quaternion: Quaternion;
  readonly shapes: readonly CompoundBox[];
  readonly visualRaycast = true;
  readonly enabled = true;
  readonly revision: number;
  readonly kinematic: boolean;
  readonly velocity?: Vector3;
  readonly angularVelocity?: Vector3;
  private readonly motion?: PoseMotion;

  /** `signature` is the prop's at this moment. */
  constructor(
    readonly entity: CellProp,
    readonly signature: number,
  ) {
    const { id, entry, manager, collider: former } = entity;
    const { position, quaternion, shapes } = simpleShape(entry, manager.center, manager.world.lifeMotion);
    this.id = `prop-${id}`;
    this.ownerId = this.targetId = id;
    this.position = position;
    this.quaternion = quaternion;
    this.shapes = shapes;
    this.revision = ++entity.collidersRevision;
    this.kinematic = entry.moving === true;
    if (this.kinematic) this.motion = former?.motion ?? new PoseMotion();
    this.velocity = this.motion?.velocity;
    this.angularVelocity = this.motion?.angularVelocity;
  }

  /** Of a moving prop. */
  follow(): void {
    const { entry, manager } = this.entity;
    this.position.copy(entry.position);
    if (entry.quaternion) this.quaternion.copy(entry.quaternion);
    this.motion?.follow(this.position, this.quaternion, manager.time);
  }

  readonly onCollide = ({ target, body, contact }: CollideEvent): void => {
    const prop = this.entity;
    const { time } = prop.manager;
    const speed = Math.abs(contact.getImpactVelocityAlongNormal());
    if (body.mass <= RAM.mass || speed <= RAM.speed || time - prop.lastRam < RAM.pause) return;
    if (prop.entry.rammedByTankOnly && !body.cellPlayerVehicle) return;
    prop.lastRam = time;
    const damage = (speed - RAM.harmlessSpeed) * RAM.damagePerSpeed;
    prop.hit(damage, contactPointOn(target, contact, new Vector3()), { source: 'ram', direction: body.velocity });
  };
}

/** Gives colliders to the props nearest to the tank, and takes them from the others. */
export class NearestColliders {
  /** Nearest first. */
  readonly active: CellProp[] = [];
  readonly descriptors: PropCollider[] = [];
  /** One of them follows its owner. */
  hasMovers = false;

  constructor(private readonly maxBodies: number) {}

  /** Sorts `candidates`. True when a collider came, went or was rebuilt. */
  choose(candidates: CellProp[], tank: Vector3): boolean {
    const { active, descriptors } = this;
    sortByDistance(candidates, tank);
    while (candidates.length > this.maxBodies) candidates.pop();
    let hasChanged = candidates.length !== active.length;
    this.hasMovers = false;
    emptyList(descriptors);
    for (const prop of candidates) {
      const signature = prop.signature();
      if (prop.collider?.signature !== signature) {
        prop.collider = new PropCollider(prop, signature);
        hasChanged = true;
      }
      const { collider } = prop;
      if (collider.shapes.length > 0) descriptors.push(collider);
      if (!collider.kinematic) continue;
      collider.follow();
      this.hasMovers = true;
    }
    if (hasChanged) for (const prop of active) if (!candidates.includes(prop)) prop.collider = undefined;
    emptyList(active);
    for (const prop of candidates) active.push(prop);
    return hasChanged;
  }
}

/** By insertion: the built-in sort makes a copy of the list, and this one runs in every step. */
function sortByDistance(props: CellProp[], from: Vector3): void {
  for (let index = 0; index < props.length; index++) {
    const prop = props[index]!;
    const distance = prop.pos.distanceToSquared(from);
    let place = index;
    for (; place > 0 && distances[place - 1]! > distance; place--) {
      props[place] = props[place - 1]!;
      distances[place] = distances[place - 1]!;
    }
    props[place] = prop;
    distances[place] = distance;
  }
}
