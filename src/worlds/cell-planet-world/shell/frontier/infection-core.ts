import { type Group, type Mesh, Vector3 } from 'three';
import { isPositive } from '../../../../math/scalars';
import { type Point3, toTriple } from '../../../../math/vectors';
import { meshContact } from '../../surface/mesh-contact';
import type { ShotTarget, TargetContact } from '../../surface/shot-target';
import type { FrontierActivities } from './frontier-activities';
import { ClotLook } from './frontier-look';
import { ACTIVITY_PADS, type HomeRegion } from './home-region';

const HP = 95;
/** s */
const FLASH = 0.5;

/** The clot of a site. It is all weak spot: every hit counts in full, and at once. */
export class InfectionCore implements ShotTarget {
  readonly id: string;
  readonly kind = 'infection-core';
  readonly hitLabel = this.kind;
  readonly maxHp = HP;
  readonly radius = 3.6;
  readonly pos: Vector3;
  readonly root: Group;
  readonly meshes: readonly Mesh[];
  hp = HP;
  alive = true;
  private flash = 0;
  private readonly look: ClotLook;

  constructor(
    private readonly manager: FrontierActivities,
    private readonly site: { readonly region: HomeRegion; readonly index: number },
  ) {
    const { u, v } = ACTIVITY_PADS.threat;
    this.id = `infection-${site.region.id}`;
    this.look = new ClotLook(manager.kit, this.id, site.region.point(u, v));
    this.root = this.look.root;
    this.meshes = [this.look.body];
    this.pos = this.look.body.getWorldPosition(new Vector3());
  }

  aimPoint(): Vector3 {
    return this.pos.clone();
  }

  segmentContact(from: Vector3, to: Vector3): TargetContact | null {
    const contact = this.alive ? meshContact(this.meshes, from, to, this.id) : null;
    return contact && { ...contact, weak: true };
  }

  hit(damage: number, point?: Readonly<Point3> | null): boolean {
    if (!this.alive || !this.manager.canAct() || !isPositive(damage)) return false;
    const { world } = this.manager;
    const origin = point ?? this.pos;
    const fields = { id: this.id, regionId: this.site.region.id, position: toTriple(origin) };
    const applied = Math.min(this.hp, damage);
    this.hp -= applied;
    this.flash = FLASH;
    world.event({ type: 'infection-hit', ...fields, damage: applied });
    if (this.hp > 0) return true;
    this.alive = false;
    world.effects.fracture(this.look.body, { owner: this.id, origin });
    this.root.visible = false;
    world.event({ type: 'infection-cleared', ...fields });
    return true;
  }

  update(dt: number): void {
    if (!this.alive) return;
    this.flash = Math.max(0, this.flash - dt);
    this.look.show(0.9 * this.manager.time + this.site.index, this.flash);
  }

  state() {
    const { id, kind, hp, alive, pos } = this;
    return { id, regionId: this.site.region.id, kind, hp, alive, position: toTriple(pos), aimPoint: toTriple(pos) };
  }
}
