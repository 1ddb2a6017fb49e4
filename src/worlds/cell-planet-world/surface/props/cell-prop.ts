/*
 * Carries one prop through its life: standing with a proxy built from its entry, falling as a
 * fragment, then destroyed. A hit only queues damage with the manager, whose update calls fall
 * when the standing prop runs out of hp and shatter when the piece does. Aiming, contact tests and
 * both transitions call refresh first, which brings the proxy or fragment and the sphere up to
 * date. That sphere lives in a slot of the manager's list, where the queries find it.
 */
import { Matrix4, type Object3D, Vector3 } from 'three';
import { type CollideEvent, contactPointOn } from '../../../../engine/library';
import { levelled } from '../../../../math/attitude';
import { FORWARD } from '../../../../math/axes';
import { isPositive } from '../../../../math/scalars';
import { type Point3, toTriple } from '../../../../math/vectors';
import { levelHeading } from '../arcs';
import { FRAGMENT_HP, type NativeFragment } from '../fragments/native-fragment';
import { meshContact } from '../mesh-contact';
import type { HitDetails, ShotTarget, TargetContact } from '../shot-target';
import type { CellInteractables } from './cell-interactables';
import { bindingMatrix, bindingVisible, type InteractableEntry } from './interactable-entry';
import type { PropCollider } from './prop-colliders';
import { bindingGeometry, isSolid, PropSignature } from './prop-pieces';
import { PropProxy } from './prop-proxy';

export interface PendingHit {
  readonly entity: CellProp;
  readonly damage: number;
  readonly point: Vector3;
  readonly direction?: Vector3;
}

/** With which a prop leaves the ground: m/s and rad/s. */
const FALL = { push: 2.3, lift: 0.5, spin: 1.1 };
/** It bursts on a touch that comes later (s) and is harder (m/s). */
const LANDING = { after: 0.25, speed: 2.5 };
const MOST_PIECES = 18;

/** One piece of scenery as a target: it stands, then falls in one piece, then bursts or fades. */
export class CellProp implements ShotTarget {
  readonly id: string;
  readonly kind: string;
  readonly label: string;
  readonly hitLabel: string;
  readonly maxHp: number;
  readonly air = false;
  readonly pos = new Vector3();
  radius = 0;
  hp: number;
  alive = true;
  falling = false;
  /** The fragment that it has become, and since when. */
  fallItem?: NativeFragment;
  fallAt = 0;
  /** While it is among those nearest to the tank. */
  collider?: PropCollider;
  collidersRevision = 0;
  /** When the tank last rammed it, s. */
  lastRam = -Infinity;
  private readonly slot: number;
  private readonly pieces = new PropSignature();
  private standing?: PropProxy;
  private proxySignature = 0;
  /**
   * NaN equals no time, so the next refresh poses the proxy again, unless the geometry is static.
   */
  private proxyStamp = Number.NaN;

  constructor(
    readonly manager: CellInteractables,
    public entry: InteractableEntry,
  ) {
    this.id = entry.id;
    this.kind = entry.kind ?? 'cell-receptor';
    this.label = this.kind.toUpperCase();
    // The hit report knows the membrane's growths by their own names.
    this.hitLabel = this.kind.replace('membrane-', '');
    this.hp = this.maxHp = entry.hp ?? 52;
    // The slot has to exist before adopt, which writes the first sphere into it.
    this.slot = manager.spheres.add(this);
    this.adopt(entry);
  }

  get contactRadius(): number {
    return this.radius;
  }

  get proxy(): Object3D | undefined {
    return this.fallItem?.mesh ?? this.standing?.group;
  }

  /** Takes a new entry, or the old one after its owner has changed it. */
  adopt(entry: InteractableEntry): void {
    // A new entry with static geometry keeps the old proxy; refresh still rebuilds it if the
    // signature differs.
    if (entry !== this.entry && !entry.staticGeometry) this.standing = undefined;
    this.entry = entry;
    this.proxyStamp = Number.NaN;
    // The entry's position may be the foot: a radius that was measured round the middle would miss the top.
    if (!this.falling) this.setSphere(entry.position, (entry.height ?? 5) + (entry.radius ?? 2) + 2);
  }

  hasVisibleBinding(): boolean {
    if (this.falling) return true;
    const { bindings } = this.entry;
    for (let at = 0; at < bindings.length; at++) if (isSolid(bindings[at]!, this.entry)) return true;
    return false;
  }

  /** A number that changes when the visible pieces or their shapes do. */
  signature(): number {
    return this.pieces.look(this.entry, this.manager.world.lifeMotion);
  }

  /** Brings the proxy and the contact sphere up to date. */
  refresh(): void {
    const { fallItem, entry, manager } = this;
    if (fallItem) {
      fallItem.sync();
      this.setSphere(fallItem.pos, fallItem.radius);
    }
    // A prop can be falling without a fragment, when detach gave no piece. No standing proxy is
    // built for it again.
    if (this.falling) return;
    const signature = this.signature();
    // Another signature means other visible pieces or shapes, so the old proxy can't be reused.
    let proxy = signature === this.proxySignature ? this.standing : undefined;
    // A proxy is posed once per manager time, however many queries ask in that step. A static one
    // is posed only when it is built.
    if (!proxy || !(entry.staticGeometry || this.proxyStamp === manager.time)) {
      proxy ??= new PropProxy(entry, manager.world.lifeMotion);
      proxy.pose(entry);
    }
    this.standing = proxy;
    this.proxySignature = signature;
    this.proxyStamp = manager.time;
    // Without meshes the rough sphere from adopt stays: for a vesicle 1.5 + 1 + 2 = 4.5 m.
    if (proxy.meshes.length > 0) this.setSphere(proxy.sphere.center, proxy.sphere.radius);
  }

  aimPoint(): Vector3 {
    this.refresh();
    if (this.fallItem) return this.fallItem.aimPoint();
    return this.standing?.meshes.length ? this.standing.aimPoint() : this.pos.clone();
  }

  segmentContact(from: Vector3, to: Vector3): TargetContact | null {
    if (!this.alive) return null;
    this.refresh();
    const meshes = (this.fallItem ?? this.standing)?.meshes;
    return meshes ? meshContact(meshes, from, to, this.id) : null;
  }

  /** The damage counts in the registry's next update. */
  hit(damage: number, point?: Readonly<Point3> | null, contact?: HitDetails | null): boolean {
    // True means only that the hit was queued; the prop may be gone before it is applied.
    if (!this.alive || !this.manager.running() || !isPositive(damage)) return false;
    // Point and direction are copied, because the queue outlives this call and the caller may
    // reuse its vectors.
    const direction = contact?.direction && new Vector3().copy(contact.direction);
    this.manager.pending.push({ entity: this, damage, point: new Vector3().copy(point ?? this.pos), direction });
    return true;
  }

  fall(origin: Vector3, direction?: Vector3): void {
    // Makes sure that there is a standing proxy to detach below.
    this.refresh();
    const { entry, manager, id, standing } = this;
    for (const { mesh } of entry.bindings) mesh.updateWorldMatrix(true, false);
    // Collected before markDestroyed masks the entry, while visibility and matrices still describe
    // the standing prop.
    const leaves = entry.bindings
      .filter((binding) => binding.drawnOnly && !binding.isTrim && bindingVisible(binding, entry))
      .map((binding) => ({ binding, toWorld: bindingMatrix(binding, new Matrix4()) }));
    manager.markDestroyed(this);

    const up = entry.position.clone().sub(manager.center).normalize();
    // Away from the shot: along its direction, or without one from the origin towards the middle
    // of the prop. If almost nothing is left after levelling, FORWARD stands in.
    const away = levelled(direction?.clone() ?? this.pos.clone().sub(origin), up);
    levelHeading(away.length() < 1e-4 ? FORWARD : away, up, away);
    const velocity = away.clone().multiplyScalar(FALL.push).addScaledVector(up, FALL.lift);
    // A turn about up × away tips the top towards away, the same way that the push goes.
    const spin = up.clone().cross(away).multiplyScalar(FALL.spin);
    const summary = manager.world.effects.detach(standing!.group, {
      owner: id,
      origin,
      velocity,
      spin,
      externalTarget: true,
    });
    // Only the first item is followed as the fallen prop, and it may be missing.
    const [piece] = summary.items;
    for (const { binding, toWorld } of leaves)
      piece?.wear(bindingGeometry(binding), binding.material ?? binding.mesh.material, toWorld);
    piece?.body?.addEventListener('collide', this.landed);

    this.standing = this.collider = undefined;
    this.fallItem = piece;
    this.falling = true;
    this.fallAt = manager.time;
    // The piece starts with hp of its own, whatever damage was left over from the standing prop.
    this.hp = FRAGMENT_HP;
    // Moves the sphere to the fragment before its position is reported.
    this.refresh();
    const fragments = { ...summary };
    entry.onBroken?.({ id, phase: 'falling', fragments });
    manager.emit('cell-prop-falling', { id, position: toTriple(this.pos), fragments });
  }

  shatter(origin: Vector3, direction?: Vector3): void {
    if (!this.alive) return;
    this.refresh();
    // The proxy is read here because retire lets go of both the fragment and the standing one.
    const { manager, id, proxy } = this;
    this.retire();
    manager.markDestroyed(this);
    const summary =
      proxy && manager.world.effects.fracture(proxy, { owner: id, origin, direction, maxPieces: MOST_PIECES });
    // Without a proxy the summary is undefined, and the spread yields an empty object.
    manager.emit('cell-prop-broken', { id, position: toTriple(this.pos), fragments: { ...summary } });
  }

  /** Dead, and holding on to nothing. */
  retire(): void {
    // The listener goes first, while the fragment is still known, so a later touch can't queue
    // another hit through it.
    this.fallItem?.body?.removeEventListener('collide', this.landed);
    this.fallItem = this.standing = this.collider = undefined;
    this.alive = false;
  }

  state() {
    const { id, kind, hp, maxHp, alive, falling, collider, fallItem } = this;
    // Asking a live prop for its aim point refreshes it, so the position and radius below are read
    // afterwards.
    const aimPoint = toTriple(alive ? this.aimPoint() : this.pos);
    const body = fallItem ? fallItem.body : collider && this.manager.world.props?.bodies.get(collider.id);
    return {
      id,
      kind,
      hp,
      maxHp,
      alive,
      phase: alive ? (falling ? 'falling' : 'standing') : 'destroyed',
      position: toTriple(this.pos),
      aimPoint,
      radius: this.radius,
      shapeCount: (collider ?? body)?.shapes.length ?? 0,
      revision: this.collidersRevision,
      moving: this.entry.moving === true,
      bodyId: body?.id ?? null,
    };
  }

  private setSphere(centre: Readonly<Point3>, radius: number): void {
    this.radius = radius;
    this.manager.spheres.place(this.slot, this.pos.copy(centre), radius);
  }

  /**
   * An arrow field keeps this bound and is the same function for adding and removing. A touch at 3
   * m/s does nothing 0.2 s after the fall, but bursts the piece at 0.3 s.
   */
  private readonly landed = ({ target, contact }: CollideEvent): void => {
    const isHard = Math.abs(contact.getImpactVelocityAlongNormal()) > LANDING.speed;
    if (!isHard || this.manager.time - this.fallAt <= LANDING.after) return;
    // As much damage as a fresh piece has hp, so one hard landing is enough.
    this.hit(FRAGMENT_HP, contactPointOn(target, contact, new Vector3()), { source: 'fall-impact' });
  };
}
