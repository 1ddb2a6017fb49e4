import type { Body } from 'cannon-es';
import { Mesh, Raycaster, Vector3 } from 'three';
import type { Point3, Triple } from '../../../../math/vectors';
import { disposeDetails } from '../../../../models/details/detail-boxes';
import type { DebrisItem } from '../../../contracts/debris';
import type { EntityKind } from '../../../contracts/entity-kinds';
import type { EntityContact, GameEntity } from '../../../contracts/game-entity';
import type { YardContext } from '../../../contracts/structure-context';

export type YardRole = 'support' | 'beam' | 'cargo' | 'barrel' | 'stack';

/** What the props need of their yard. */
export interface PropYard {
  readonly ctx: YardContext;
  readonly frame: { up(point: Point3): Vector3 };
  release(support: number): void;
  settleStack(): void;
}

/** N s per point of damage: how hard an explosion pushes a prop. */
const PUSH = 400;
/** Wood takes more than the blast's own damage. */
const FRAGILE = 1.5;

/** Splinters fly apart by this angle, so that no two take the same way, rad. */
const GOLDEN_ANGLE = 2.4;

const way = new Vector3();
const ray = new Raycaster();

/** One thing of the physics yard. Supports and crates break, everything else only rolls and falls. */
export class YardProp implements GameEntity {
  static readonly className = 'YardProp';

  readonly kind: EntityKind;
  readonly pos: Vector3;
  readonly radius: number;
  readonly hitR: number;
  alive = true;
  hp: number;
  /** Where a crate was stacked. */
  readonly initial: Vector3;
  /** What is left of it. */
  fragment?: DebrisItem;

  constructor(
    private readonly yard: PropYard,
    readonly body: Body,
    readonly m: Mesh,
    readonly size: Vector3,
    readonly role: YardRole,
    /** Of a support. */
    readonly index = -1,
  ) {
    this.kind = `yard-${role}`;
    this.pos = m.position;
    this.initial = m.position.clone();
    this.hp = role === 'support' ? 70 : 120;
    this.radius = size.length() / 2;
    this.hitR = Math.max(size.x, size.y, size.z) / 2;
    if (yard.ctx.surface) body.gameEntity = this;
  }

  update(): boolean {
    if (this.alive) this.yard.ctx.physics.sync(this.m, this.body);
    return this.alive;
  }

  segmentContact(a: Vector3, b: Vector3): EntityContact | undefined {
    const length = a.distanceTo(b);
    if (length === 0) return undefined;
    ray.set(a, way.subVectors(b, a).divideScalar(length));
    ray.far = length;
    this.m.updateWorldMatrix(true, false);
    const [hit] = ray.intersectObject(this.m, false);
    if (!hit) return undefined;
    const normal = hit.normal?.clone().transformDirection(this.m.matrixWorld);
    return { point: hit.point, fraction: hit.distance / length, normal };
  }

  blast(centre: Point3, radius: number, damage: number): void {
    if (!this.alive) return;
    const { role, yard, body, pos } = this;
    if (role === 'stack') yard.settleStack();
    if (role !== 'support') yard.ctx.physics.blast(body, centre, radius, damage * PUSH);
    if (role !== 'support' && role !== 'stack') return;
    this.hp -= damage * Math.max(0, 1 - pos.distanceTo(centre) / radius) * FRAGILE;
    if (this.hp > 0) return;
    if (role === 'support') this.breakSupport(centre);
    else this.breakCrate();
  }

  /** Out of the yard, for one that is built anew. */
  dispose(): void {
    this.alive = false;
    this.yard.ctx.physics.remove(this.body);
    this.m.removeFromParent();
    disposeDetails(this.m);
  }

  private breakSupport(centre: Point3): void {
    const { yard, m, pos } = this;
    this.alive = false;
    yard.release(this.index);
    this.splinter([0.5, 0.45, 0.8], 7);
    m.scale.set(0.8, 0.7, 1.2);
    const velocity = new Vector3().subVectors(pos, centre).normalize().add(yard.frame.up(pos)).multiplyScalar(2);
    this.fragment = yard.ctx.detach(m, velocity, 2);
  }

  private breakCrate(): void {
    const { yard, body, m, pos } = this;
    this.alive = false;
    yard.ctx.physics.remove(body);
    this.splinter([0.3, 1.3, 0.09], 6);
    m.scale.multiplyScalar(0.7);
    this.fragment = yard.ctx.detach(m, yard.frame.up(pos).add(body.velocity), 2);
  }

  /** Pieces that are only drawn: nothing that falls comes to lie on them. */
  private splinter(size: Triple, count: number): void {
    const { yard, m, size: whole } = this;
    const { scene, detach } = yard.ctx;
    for (let piece = 0; piece < count; piece++) {
      const angle = GOLDEN_ANGLE * piece;
      const chip = new Mesh(m.geometry, m.material);
      chip.scale.fromArray(size);
      chip.userData.fragmentRole = 'cosmetic';
      const share = (piece + 0.5) / count - 0.5;
      way.set(0.3 * whole.x * Math.cos(angle), 0.9 * share * whole.y, 0.3 * whole.z * Math.sin(angle));
      chip.position.copy(way.applyQuaternion(m.quaternion)).add(m.position);
      chip.quaternion.copy(m.quaternion);
      scene.add(chip);
      const velocity = yard.frame.up(chip.position).multiplyScalar(2 + 3 * (share + 0.5));
      detach(chip, velocity.addScaledVector(way.normalize(), 4), 5);
    }
  }
}
