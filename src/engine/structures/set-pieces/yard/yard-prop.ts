import type { Body } from 'cannon-es';
import { type Mesh, Raycaster, Vector3 } from 'three';
import type { Point3 } from '../../../../math/vectors';
import { disposeDetails } from '../../../../models/detail-boxes';
import type { DebrisItem } from '../../../contracts/debris';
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

const way = new Vector3();
const ray = new Raycaster();

/** One thing of the physics yard. Supports and crates break, everything else only rolls and falls. */
export class YardProp implements GameEntity {
  static readonly className = 'YardProp';

  readonly kind: string;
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
    m.scale.set(0.8, 0.7, 1.2);
    const velocity = new Vector3().subVectors(pos, centre).normalize().add(yard.frame.up(pos)).multiplyScalar(2);
    this.fragment = yard.ctx.detach(m, velocity, 2);
  }

  private breakCrate(): void {
    const { yard, body, m, pos } = this;
    this.alive = false;
    yard.ctx.physics.remove(body);
    m.scale.multiplyScalar(0.7);
    this.fragment = yard.ctx.detach(m, yard.frame.up(pos).add(body.velocity), 2);
  }
}
