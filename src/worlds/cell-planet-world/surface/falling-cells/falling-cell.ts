/*
 * Carries one cell from hanging overhead to the loss of its last part. Hits are queued and spent
 * in flushImpacts, where they wear down both a part and the structure as a whole; once enough
 * structure is gone, a CellHulk takes over the motion and the group follows its body. In postStep
 * the first touch of the ground becomes an impact, and from then on buried parts are torn off.
 * Parts leave through breakPart, which keeps the map, the mesh list, the skin and the body in
 * agreement. World matrices are brought up to date only on demand, before places are read.
 */
import type { Body, World } from 'cannon-es';
import { type Group, type Mesh, Quaternion, Vector3 } from 'three';
import { leastOf, pushBounded } from '../../../../math/lists';
import { isPositive } from '../../../../math/scalars';
import { segmentWithinRadius } from '../../../../math/segments';
import { type Point3, type Triple, toTriple } from '../../../../math/vectors';
import type { CellBodyRig } from '../../../cell-creatures';
import { meshContact } from '../mesh-contact';
import { PoseMotion } from '../pose-motion';
import type { HitDetails, ShotTarget, TargetContact } from '../shot-target';
import { CellAnatomy } from './cell-anatomy';
import { CellHulk, type GroundTouch } from './cell-hulk';
import { type FallingCellPart, PART_KINDS } from './cell-part';
import { supportState } from './cell-support';
import type { FallingCells } from './falling-cells';

/** A cell's first touch of the ground. */
export interface CellGroundImpact {
  readonly id: string;
  readonly cellId: string;
  readonly position: Triple;
  /** m/s, N·s, kg and m. */
  readonly speed: number;
  readonly impulse: number;
  readonly impulseEstimated: true;
  readonly mass: number;
  readonly radius: number;
}

type CellPhase = 'floating' | 'falling' | 'wreck' | 'dissolved' | 'destroyed';
type BreakReason = 'shot' | 'structure-lost' | 'ground-contact';

interface Impact {
  readonly damage: number;
  readonly point: Vector3;
  readonly part: FallingCellPart;
  readonly burstId?: string;
  readonly direction?: Vector3;
}

/** It falls when it has lost the critical share. */
const STRUCTURE = { base: 260, perMetre: 6, criticalRatio: 0.6 };
/** N·s for each point of damage. */
const PUSH = { hit: 25, collapse: 100 };
/** A check waits so many s, and for a move (m) or a turn (rad); then a few parts that lie deeper (m) are lost. */
const TEARING = { every: 0.05, moved: 0.18, turned: 0.002, depth: 0.08, parts: 2 };
/**
 * A bodyScale.x of 60 gives a radius of 51 m; one of 200 would give 170 and is held at 90.
 */
const BLAST = { perRadius: 0.85, most: 90 };
const KEPT_BURSTS = 40;
/** Of the gun over the player's place, m. */
const EYE_HEIGHT = 3;

/** One of the cells overhead: it is shot apart piece by piece, falls as one body, and tears on the ground. */
export class FallingCell implements ShotTarget {
  readonly id: string;
  readonly cellId: string;
  readonly ownerId: string;
  readonly name: string;
  readonly kind = 'floating-cell';
  readonly hitLabel = 'floating-cell';
  readonly group: Group;
  readonly root: Group;
  readonly pos: Vector3;
  readonly radius: number;
  readonly maxHp: number;
  readonly structuralMax: number;
  /** Those that are left, by id. */
  readonly parts: Map<string, FallingCellPart>;
  structuralHp: number;
  phase: CellPhase = 'floating';
  groundImpact: (CellGroundImpact & { readonly time: number }) | null = null;
  groundChecks = 0;
  /** Of the parts that are left. */
  meshes: readonly Mesh[];
  private readonly anatomy: CellAnatomy;
  private readonly drift = new PoseMotion();
  /**
   * NaN equals nothing, itself included, so the first sync with a body copies its pose.
   */
  private readonly syncedAt = new Vector3(Number.NaN);
  private readonly impacts: Impact[] = [];
  private readonly seenBursts: string[] = [];
  /**
   * The early time lets the first check on the ground go ahead without waiting for the interval.
   */
  private readonly lastCheck = { time: -100, position: new Vector3(), quaternion: new Quaternion() };
  private hulk: CellHulk | null = null;
  /**
   * Kept in the frame of the part's root, so the aim moves with the part and needs no new search.
   */
  private cachedAim?: { readonly part: FallingCellPart; readonly local: Vector3 };

  constructor(
    readonly manager: FallingCells,
    readonly rig: CellBodyRig,
    index: number,
  ) {
    this.id = this.cellId = this.ownerId = `falling-cell-${index + 1}`;
    this.name = rig.name || 'ПАРЯЩАЯ КЛЕТКА';
    this.group = this.root = rig.group;
    this.pos = rig.group.position;
    this.radius = 1.1 * rig.radius;
    // A rig radius of 50 gives 260 + 6 * 50 = 560 points.
    this.structuralHp = this.structuralMax = Math.round(STRUCTURE.base + STRUCTURE.perMetre * rig.radius);
    // The rig takes its pose before the anatomy is built, because the parts work out their aim
    // points from world matrices.
    this.pose(manager.time);
    this.anatomy = new CellAnatomy(rig, this.id);
    this.parts = new Map(this.anatomy.parts.map((part) => [part.id, part]));
    this.meshes = this.anatomy.parts.flatMap(({ meshes }) => meshes);
    // The hp getter sums over the anatomy's parts, so this has to wait until they exist and are
    // still whole.
    this.maxHp = this.hp;
  }

  get alive(): boolean {
    return this.parts.size > 0;
  }

  /**
   * Lost parts are still in the anatomy's list, but breakPart has set them to 0.
   */
  get hp(): number {
    return this.anatomy.parts.reduce((sum, { hp }) => sum + hp, 0);
  }

  get body(): Body | null {
    return this.hulk?.body ?? null;
  }

  /** What the player sees of it first; it stays on that part while the part lasts. */
  aimPoint(): Vector3 {
    this.placeParts();
    const { cachedAim, manager, pos } = this;
    if (cachedAim?.part.alive) return cachedAim.local.clone().applyMatrix4(cachedAim.part.root.matrixWorld);
    const eye = manager.up(pos).multiplyScalar(EYE_HEIGHT).add(manager.world.player.pos);
    const contact = this.segmentContact(eye, pos);
    // With nothing in the line of sight, the first part that is left gives the aim, or the cell's
    // middle if none is.
    if (!contact) return this.parts.values().next().value?.aimPoint() ?? pos.clone();
    const part = this.parts.get(contact.partId)!;
    this.cachedAim = { part, local: part.root.worldToLocal(contact.point.clone()) };
    return contact.point;
  }

  segmentContact(from: Vector3, to: Vector3): (TargetContact & { partId: string }) | null {
    // The cheap test against the bounding radius comes first, so that a distant shot costs no
    // matrix update.
    if (!this.alive || !segmentWithinRadius(from, to, this.pos, this.radius)) return null;
    this.placeParts();
    const contact = meshContact(this.meshes, from, to, this.id);
    if (typeof contact?.mesh !== 'object') return null;
    const { userData, name, uuid } = contact.mesh;
    // FallingCellPart wrote this id on its meshes. The lookup finds a part because breakPart takes
    // a part out of the map and its meshes out of the list together.
    const { id, kind } = this.parts.get(userData.fallingCellPart)!;
    return { ...contact, partId: id, part: id, weak: PART_KINDS[kind].weak, mesh: name || uuid };
  }

  /** The damage counts in the manager's next update. */
  hit(damage: number, at?: Readonly<Point3> | null, contact?: HitDetails | null): boolean {
    if (!this.alive || !this.manager.canAct() || !isPositive(damage)) return false;
    const point = new Vector3().copy(at ?? this.pos);
    // A contact may name a part that has broken since; the hit then goes to the nearest one left.
    // The place and the direction are copied, for the impact waits in the queue and the caller may
    // reuse its vectors.
    const part = this.parts.get(contact?.partId ?? contact?.part ?? '') ?? this.nearestPart(point);
    const direction = contact?.direction && new Vector3().copy(contact.direction);
    this.impacts.push({ damage, point, part, direction, burstId: contact?.burstId });
    return true;
  }

  flushImpacts(): void {
    // The queue is emptied before the first impact is taken, so a hit that arrives meanwhile waits
    // for the next flush.
    if (this.impacts.length > 0) for (const impact of this.impacts.splice(0)) this.take(impact);
  }

  pose(clock: number): void {
    if (this.phase !== 'floating') {
      this.sync();
      return;
    }
    this.rig.pose(clock);
    this.drift.follow(this.pos, this.group.quaternion, clock);
  }

  /** Only after a step: a frame between two of them draws it a little back, and its camera asks what is in the way. */
  sync(): void {
    const { body, group, syncedAt } = this;
    if (!body || syncedAt.equals(body.position)) return;
    group.position.copy(syncedAt.copy(body.position));
    group.quaternion.copy(body.quaternion);
  }

  postStep(): void {
    const { hulk } = this;
    if (!hulk) return;
    this.sync();
    // Taking the touch also clears it, so later ones are dropped here. The landing sets
    // groundImpact, and the first tearing check can follow in the same call.
    const touch = hulk.takeTouch();
    if (touch && !this.groundImpact) this.land(touch, hulk.body.mass);
    if (this.groundImpact) this.tear(hulk);
  }

  /** As it hangs there now, and as fast. */
  bodyIn(world: World): CellHulk {
    // The hulk freezes the parts' shapes from their world matrices, so stale ones would give it a
    // body out of place.
    this.placeParts();
    return new CellHulk(world, this, [...this.parts.values()], this.drift.velocity);
  }

  supportState() {
    this.placeParts();
    return supportState(this);
  }

  state({ support = false }: { support?: boolean } = {}) {
    const { id, cellId, ownerId, name, kind, alive, hp, maxHp, structuralHp, structuralMax, phase, radius } = this;
    return {
      ...{ id, cellId, ownerId, name, kind, alive, hp, maxHp, structuralHp, structuralMax, phase, radius },
      criticalRatio: STRUCTURE.criticalRatio,
      position: toTriple(this.pos),
      aimPoint: toTriple(this.aimPoint()),
      body: this.hulk?.state() ?? null,
      groundImpact: this.groundImpact,
      groundChecks: this.groundChecks,
      parts: this.anatomy.parts.map((part) => part.state()),
      ...(support && { support: this.supportState() }),
    };
  }

  dispose(): void {
    this.dropBody();
    this.anatomy.dispose();
    this.rig.fallingControlled = false;
  }

  /** Only when somebody asks: most steps pass without a question, and a frame moves the matrices too. */
  private placeParts(): void {
    this.sync();
    this.group.updateMatrixWorld();
  }

  private nearestPart(point: Vector3): FallingCellPart {
    this.placeParts();
    return leastOf(this.parts.values(), (part) => part.aimPoint().distanceToSquared(point))!;
  }

  private take({ damage, point, part, burstId, direction }: Impact): void {
    const { manager, structuralMax } = this;
    if (burstId !== undefined) {
      // A burst counts once for the whole cell, whichever part it names, and its id is kept even
      // if that part turns out to be gone.
      if (this.seenBursts.includes(burstId)) return;
      pushBounded(this.seenBursts, burstId, KEPT_BURSTS);
    }
    // An earlier impact of the same flush may have broken the part; this one then costs the
    // structure nothing either.
    if (!part.alive) return;
    // The part gives no more than it has, but the structure pays in full: 50 damage on a vesicle
    // with 30 hp takes 30 from the vesicle and 50 from the structure.
    const taken = Math.min(part.hp, damage);
    part.hp -= taken;
    this.structuralHp = Math.max(0, this.structuralHp - damage);
    const { structuralHp } = this;
    const hit = { partId: part.id, position: toTriple(point), structuralHp };
    manager.emit('cell-part-hit', this, { ...hit, damage: taken, structuralDamage: damage, hp: part.hp });
    if (part.hp <= 0) this.breakPart(part, point, 'shot');

    const along = (direction ?? point.clone().sub(manager.world.player.pos)).normalize();
    // With a structure of 560 the cell falls once about 224 points are left. The part was broken
    // before this, so the new body is built without it.
    if (this.phase === 'floating' && structuralHp <= structuralMax * (1 - STRUCTURE.criticalRatio)) {
      const hulk = this.collapse();
      // The shot that brings the cell down pushes twice: 40 damage gives 4000 N·s here and another
      // 1000 below, if the body has not dissolved in between.
      hulk.push(PUSH.collapse * damage, along, point);
      manager.emit('cell-collapse-start', this, { ...hit, mass: hulk.body.mass, structuralMax });
      this.dissolveIfShapeless(point);
    }
    this.hulk?.push(PUSH.hit * damage, along, point);
  }

  private collapse(): CellHulk {
    this.hulk = this.bodyIn(this.manager.world.physics.world);
    this.rig.fallingControlled = true;
    this.phase = 'falling';
    return this.hulk;
  }

  private breakPart(part: FallingCellPart, origin: Vector3, reason: BreakReason): void {
    // A part breaks once; a second call for it ends here, with no more fragments or events.
    if (!this.parts.delete(part.id)) return;
    const { manager } = this;
    const { id: partId, kind: partKind } = part;
    part.alive = false;
    part.hp = 0;
    this.meshes = this.meshes.filter((mesh) => !part.meshes.includes(mesh));
    // loseSector finds the studs of a lost sector by its aim point in the world, so the matrices
    // must be current.
    this.placeParts();
    const pieces = { owner: this.id, origin, maxPieces: PART_KINDS[partKind].pieces, hollow: true };
    const { count, physical, native } = manager.world.effects.fracture(part.root, pieces);
    if (partKind === 'membrane') this.anatomy.loseSector(part);
    const fragments = { count, physical, native };
    manager.emit('cell-part-broken', this, { partId, partKind, reason, position: toTriple(origin), fragments });
    // This may take the last collider away, which is why the check for a body without shapes comes
    // next.
    this.hulk?.lose(part);
    this.dissolveIfShapeless(origin);
    if (this.alive) return;
    this.phase = 'destroyed';
    this.group.visible = false;
  }

  private dissolveIfShapeless(origin: Vector3): void {
    // Without a body the length is undefined and the method returns too. Dropping the body first
    // therefore stops the breakPart calls below from starting this again. The last of them changes
    // the phase from dissolved to destroyed.
    if (this.body?.shapes.length !== 0) return;
    this.dropBody();
    this.phase = 'dissolved';
    for (const part of [...this.parts.values()]) this.breakPart(part, origin, 'structure-lost');
  }

  private dropBody(): void {
    this.hulk?.dispose();
    this.hulk = null;
  }

  private land({ position, speed }: GroundTouch, mass: number): void {
    const { manager, id, rig } = this;
    const radius = Math.min(BLAST.most, BLAST.perRadius * rig.bodyScale.x);
    const blow = {
      position: toTriple(position),
      speed,
      impulse: mass * speed,
      impulseEstimated: true as const,
      mass,
      radius,
    };
    const impact = { id, cellId: id, ...blow };
    // Set before the event and the call to the world, so both find the landing recorded, and a
    // later touch cannot land the cell again.
    this.groundImpact = { ...impact, time: manager.time };
    this.phase = 'wreck';
    manager.emit('cell-ground-impact', this, blow);
    manager.world.onCellGroundImpact(impact);
  }

  private tear(hulk: CellHulk): void {
    const { lastCheck, manager, pos, group } = this;
    if (manager.time - lastCheck.time < TEARING.every) return;
    const hasMoved = pos.distanceTo(lastCheck.position) >= TEARING.moved;
    // The last pose is replaced only when a check is really made, so slow creeping adds up until
    // it reaches the threshold.
    if (!(hasMoved || group.quaternion.angleTo(lastCheck.quaternion) >= TEARING.turned) || !hulk.isOnGround()) return;
    lastCheck.time = manager.time;
    lastCheck.position.copy(pos);
    lastCheck.quaternion.copy(group.quaternion);
    this.groundChecks++;
    let torn = 0;
    // breakPart deletes from this map during the loop, which a Map allows. If the cell dissolves
    // on the way the map runs empty and the loop ends, so the hulk is not asked about a part it
    // has lost.
    for (const part of this.parts.values()) {
      const point = PART_KINDS[part.kind].tears && hulk.buriedPoint(part, manager.world.terrain, TEARING.depth);
      if (!point) continue;
      this.breakPart(part, point, 'ground-contact');
      // Further buried parts wait for a later check, which needs another move or turn.
      if (++torn === TEARING.parts) return;
    }
  }
}
