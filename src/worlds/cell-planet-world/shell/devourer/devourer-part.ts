import { type Mesh, Vector3 } from 'three';
import { isPositive } from '../../../../math/scalars';
import { segmentWithinRadius } from '../../../../math/segments';
import { type Point3, type Triple, toTriple } from '../../../../math/vectors';
import { emptyFrame } from '../../../planet-trajectory';
import type { ColliderDescriptor, ColliderSolid } from '../../surface/colliders/collider-descriptor';
import { meshContact } from '../../surface/mesh-contact';
import type { HitDetails, ShotTarget, TargetContact } from '../../surface/shot-target';
import type { Devourer } from './devourer';
import { LYSOSOME, TRAP, WALL_HALF_SIZE, WALLS } from './devourer-figures';

export interface PartImpact {
  readonly target: DevourerPart;
  readonly damage: number;
  readonly point: Vector3;
  readonly direction?: Vector3;
}

interface PartPlan {
  readonly name: 'membrane' | 'lysosome';
  readonly label: string;
  readonly maxHp: number;
  readonly radius: number;
  readonly solid: ColliderSolid;
}

/** Two armour-piercing shells open the amber wall, one bursts a lysosome. */
const HP = { amber: 124, thick: 372, lysosome: 62 };
/** Of the part's middle above the ground, m. */
const STANDS = { wall: 4.9, lysosome: 2.15 };

/** What can be shot in the trap. */
export abstract class DevourerPart implements ShotTarget {
  readonly id: string;
  readonly kind: `devourer-${PartPlan['name']}`;
  readonly hitLabel: string;
  readonly label: string;
  readonly maxHp: number;
  readonly radius: number;
  readonly pos = new Vector3();
  /** Under its middle, and how it stands there. */
  readonly ground = new Vector3();
  readonly frame = emptyFrame();
  readonly descriptor: ColliderDescriptor;
  readonly meshes: readonly Mesh[];
  hp: number;
  alive = true;
  /** s of glow left. */
  flash = 0;
  lastHit: { time: number; damage: number; position: Triple } | null = null;

  /** Hits on it count as hits on a weak point. */
  abstract readonly isTender: boolean;
  /** The wall that is meant as the way out. */
  abstract readonly weak: boolean;

  constructor(
    protected readonly manager: Devourer,
    readonly index: number,
    readonly mesh: Mesh,
    { name, label, maxHp, radius, solid }: PartPlan,
  ) {
    this.id = `${manager.id}-${name}-${index}`;
    this.kind = `devourer-${name}`;
    this.hitLabel = this.kind;
    this.label = label;
    this.hp = this.maxHp = maxHp;
    this.radius = radius;
    this.meshes = [mesh];
    mesh.name = this.id;
    const ids = { id: `${this.id}-${solid.type}`, ownerId: manager.id, targetId: this.id };
    this.descriptor = { ...ids, ...solid, position: this.pos, quaternion: this.frame.quaternion, enabled: false };
  }

  /** Only while the walls are closed and the part is whole. */
  get enabled(): boolean {
    return this.descriptor.enabled === true;
  }

  abstract aimPoint(): Vector3;

  /** Whole again, round the manager's centre, and not there yet. */
  abstract reset(): void;

  break(): void {
    this.alive = this.descriptor.enabled = this.mesh.visible = false;
  }

  segmentContact(from: Vector3, to: Vector3): TargetContact | null {
    if (!this.enabled || !segmentWithinRadius(from, to, this.pos, this.radius + 0.15)) return null;
    const contact = meshContact(this.meshes, from, to, this.id);
    if (contact) contact.weak = this.isTender;
    return contact;
  }

  hit(damage: number, point?: Readonly<Point3> | null, contact?: HitDetails | null): boolean {
    if (!this.enabled || !this.manager.running() || !isPositive(damage)) return false;
    const direction = contact?.direction && new Vector3().copy(contact.direction);
    this.manager.impacts.push({ target: this, damage, point: new Vector3().copy(point ?? this.aimPoint()), direction });
    return true;
  }

  state() {
    const { id, kind, hp, maxHp, alive, enabled, radius, weak } = this;
    return {
      ...{ id, kind, hp, maxHp, alive, enabled, radius, weak },
      position: toTriple(this.pos),
      aimPoint: toTriple(this.aimPoint()),
      lastHit: this.lastHit && { ...this.lastHit },
    };
  }

  protected standAt(x: number, z: number, heading: Vector3, height: number): void {
    const { mesh, frame, ground } = this;
    const { centre } = this.manager;
    centre.frameAt(centre.point(x, z, 0, ground), heading, frame);
    mesh.position.copy(this.pos.copy(ground).addScaledVector(frame.up, height));
    mesh.quaternion.copy(frame.quaternion);
    mesh.updateWorldMatrix(true, false);
    this.alive = mesh.visible = true;
    this.descriptor.enabled = false;
    this.hp = this.maxHp;
    this.flash = 0;
  }
}

export class WallPanel extends DevourerPart {
  readonly weak = this.index === 0;
  readonly isTender = this.weak;
  /** Away from the middle of the ring. */
  readonly out = this.frame.forward;

  constructor(manager: Devourer, index: number, mesh: Mesh) {
    super(manager, index, mesh, {
      name: 'membrane',
      label: index === 0 ? 'ЯНТАРНАЯ МЕМБРАНА' : 'ТОЛСТАЯ МЕМБРАНА',
      maxHp: index === 0 ? HP.amber : HP.thick,
      radius: Math.hypot(...WALL_HALF_SIZE),
      solid: { type: 'box', halfExtents: [...WALL_HALF_SIZE] },
    });
  }

  /** On its inner face. */
  aimPoint(): Vector3 {
    return new Vector3(0, -1, -WALL_HALF_SIZE[2]).applyMatrix4(this.mesh.matrixWorld);
  }

  reset(): void {
    const { right, forward } = this.manager.centre;
    const angle = (2 * Math.PI * this.index) / WALLS;
    const outward = right.clone().multiplyScalar(Math.sin(angle)).addScaledVector(forward, Math.cos(angle));
    this.standAt(TRAP.radius * Math.sin(angle), TRAP.radius * Math.cos(angle), outward, STANDS.wall);
  }

  /** From the wall's foot: x along it, y up and z outwards, m. */
  measure(point: Readonly<Point3>, out: Vector3): Vector3 {
    const { right, up, forward } = this.frame;
    out.subVectors(point, this.ground);
    return out.set(out.dot(right), out.dot(up), out.dot(forward));
  }

  /** m from a point to the nearest place of the wall's box. */
  distanceTo(point: Readonly<Point3>): number {
    const local = this.measure(point, new Vector3());
    const half = new Vector3(...WALL_HALF_SIZE);
    local.y -= STANDS.wall;
    return local.clone().clamp(half.clone().negate(), half).distanceTo(local);
  }
}

export class Lysosome extends DevourerPart {
  readonly weak = false;
  readonly isTender = true;
  /** m from the centre, along its `right` and `forward`. */
  readonly local: readonly [number, number] = this.index === 0 ? [-9, -6] : [9, 6];

  constructor(manager: Devourer, index: number, mesh: Mesh) {
    const { radius } = LYSOSOME;
    const solid = { type: 'sphere', radius } as const;
    super(manager, index, mesh, { name: 'lysosome', label: 'КИСЛОТНАЯ ЛИЗОСОМА', maxHp: HP.lysosome, radius, solid });
  }

  aimPoint(): Vector3 {
    return this.pos.clone().addScaledVector(this.manager.centre.normal, 0.3);
  }

  reset(): void {
    this.standAt(...this.local, this.manager.centre.forward, STANDS.lysosome);
  }
}
