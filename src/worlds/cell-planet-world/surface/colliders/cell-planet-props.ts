/*
 * Keeps the cannon-es world in step with the collider descriptors that sources offer, and answers
 * what a segment hits first. Each sync pulls the lists, updates or adds a body per id, and removes
 * bodies whose id was not offered, so rays meet bridged bodies as the last sync left them. A ray
 * query starts from the nearest tagged body and lets the contact sources compete with it by
 * fraction along the segment; the step probe for creatures is built on that query. Scratch vectors
 * and the ray result are shared by all instances, so results are copied out of them.
 */
import { type Body, RaycastResult, Vec3, type World } from 'cannon-es';
import { Vector3 } from 'three';
import { RayCaster } from '../../../../engine/library';
import { levelled } from '../../../../math/attitude';
import { emptyList } from '../../../../math/lists';
import { segmentWithinRadius } from '../../../../math/segments';
import { copyPoint, type Point3 } from '../../../../math/vectors';
import type { ShotTarget, TargetContact } from '../shot-target';
import { BridgeBody } from './bridge-body';
import type { ColliderSource } from './collider-descriptor';

interface BridgePhysics {
  readonly world: World;
  /** s */
  readonly elapsed: number;
  /**
   * Both methods must write into `out` and also return it: the step probe chains on the result and
   * later reads the scratch vector itself.
   */
  upAt(point: Readonly<Point3>, out: Vector3): Vector3;
  normalTerrain(point: Readonly<Point3>, out: Vector3): Vector3;
}

type OwnedTarget = ShotTarget & { readonly owner?: string };

interface SourceContact extends TargetContact {
  hit?: ShotTarget;
  id?: string;
  colliderId?: string;
  ownerId?: string | null;
}

/** Something that answers rays from its meshes. */
interface ContactSource {
  queryTargets?(from: Vector3, to: Vector3): readonly OwnedTarget[];
  contact?(from: Vector3, to: Vector3): SourceContact | null | undefined;
}

export interface ColliderContact extends SourceContact {
  normal: Vector3;
  targetId?: string;
  ownerId: string | null;
}

/** What a segment passes through. */
interface ContactFilter {
  readonly ignoreIds?: ReadonlySet<string> | null;
  readonly ignoreSource?: ContactSource;
}

/** Whoever asks whether a step is free. */
interface ProbingCreature {
  readonly id?: string;
  readonly kind?: string;
  /** Half its width, m. */
  readonly clearance?: number;
  /** Ids that its probe passes; its own alone where absent. */
  readonly probeIgnores?: ReadonlySet<string>;
}

/** How a body is known to rays. */
interface BodyRecord {
  readonly id?: string;
  readonly targetId?: string;
  readonly ownerId?: string;
  readonly owner?: string;
}

/** Half width and height of the probe, m. Raiders ask as guards. */
const PROBES: Readonly<Record<string, { half: number; height: number }>> = {
  macrophage: { half: 3, height: 3 },
  guard: { half: 2.2, height: 2 },
};
const NARROW_PROBE = { half: 1.1, height: 2 };
/**
 * Multiples of the sideways offset. With a half width of 2.2 the rays run at 0, -2.2 and +2.2 m.
 */
const PROBE_LANES = [0, -1, 1];
/** Scenery and small pieces; not the tank. */
const RAY_FILTER = { collisionFilterMask: 5, skipBackfaces: false };

const caster = new RayCaster();
const crossing = new RaycastResult();
const rayFrom = new Vec3();
const rayTo = new Vec3();
const nearBodies: Body[] = [];
const up = new Vector3();
const side = new Vector3();
const start = new Vector3();
const end = new Vector3();
const laneStart = new Vector3();
const laneEnd = new Vector3();

/** The collider bridge: one physics body for each descriptor on offer, and rays against all solid scenery. */
export class CellPlanetProps {
  readonly sources: ColliderSource[];
  readonly contactSources: ContactSource[] = [];
  /** By descriptor id. */
  readonly bodies = new Map<string, Body>();
  private readonly kept = new Map<string, BridgeBody>();
  /**
   * Stamp of the running sync. It is raised before use, so the first is 1 and a new body's 0 never
   * passes for it.
   */
  private syncs = 0;

  constructor(
    readonly physics: BridgePhysics,
    readonly organelles: ColliderSource,
  ) {
    this.sources = [organelles];
    this.sync();
  }

  addSource(source: ColliderSource): void {
    if (!this.sources.includes(source)) this.sources.push(source);
    this.sync();
  }

  addContactSource(source: ContactSource): void {
    if (!this.contactSources.includes(source)) this.contactSources.push(source);
  }

  /** Outside the physics step only. */
  sync(): void {
    const { world, elapsed } = this.physics;
    const now = ++this.syncs;
    let offered = 0;
    for (const source of this.sources) {
      const descriptors = source.colliders();
      for (let index = 0; index < descriptors.length; index++) {
        const descriptor = descriptors[index]!;
        const known = this.kept.get(descriptor.id);
        const bridged = known ?? new BridgeBody(descriptor);
        bridged.apply(descriptor, world, elapsed);
        // Two descriptors with one id share a body: the later one is applied last, but the id
        // counts once, or the comparison of sizes below would fail.
        if (bridged.offeredAt !== now) offered++;
        bridged.offeredAt = now;
        if (known) continue;
        this.kept.set(descriptor.id, bridged);
        this.bodies.set(descriptor.id, bridged.body);
        // Added after the descriptor was applied, so the body enters the world with its shapes and
        // pose.
        world.addBody(bridged.body);
      }
    }
    // Whatever was offered is in `kept` by now, so equal sizes mean that nothing is stale. With 5
    // kept and 4 offered, the loop below finds the one to remove.
    if (offered === this.kept.size) return;
    for (const [id, { body, offeredAt }] of this.kept) {
      if (offeredAt === now) continue;
      world.removeBody(body);
      this.kept.delete(id);
      this.bodies.delete(id);
    }
  }

  /** The nearest crossing of a segment with tagged bodies and contact sources. */
  contact(from: Vector3, to: Vector3, options?: ContactFilter): ColliderContact | null {
    // Shorter than 1e-8 m there is no direction, and the fraction would be divided by almost
    // nothing.
    if (from.distanceToSquared(to) < 1e-16) return null;
    const ignored = options?.ignoreIds;
    let best = this.bodyContact(from, to, ignored);
    for (const source of this.contactSources) {
      if (source === options?.ignoreSource) continue;
      // A source's own answer is a single contact. Where ids are ignored, its targets are tested
      // one by one instead, so that an ignored one in front cannot hide another behind it.
      if (!ignored || !source.queryTargets) {
        best = nearer(best, source.contact?.(from, to), from, ignored);
        continue;
      }
      for (const hit of source.queryTargets(from, to)) {
        // The owner is checked here because `nearer` looks only at the target's id and the
        // contact's `ownerId`.
        if (holds(ignored, hit.id) || holds(ignored, hit.owner)) continue;
        const contact = hit.segmentContact(from, to);
        if (contact) best = nearer(best, { ...contact, hit }, from, ignored);
      }
    }
    return best;
  }

  /** Whether a creature can step from one point of the ground to another: three rays side by side, at chest height. */
  canMove(from: Vector3, to: Vector3, creature: ProbingCreature): boolean {
    const { physics } = this;
    const { half, height } = PROBES[creature.kind ?? ''] ?? NARROW_PROBE;
    // `side` holds the level direction of the step first, and then the vector across it, as long
    // as the creature's half width.
    levelled(side.subVectors(to, from), physics.upAt(from, up)).normalize();
    side.crossVectors(up, side).multiplyScalar(creature.clearance ?? half);
    physics.normalTerrain(from, start).multiplyScalar(height).add(from);
    physics.normalTerrain(to, end).multiplyScalar(height).add(to);
    // A given `probeIgnores` replaces the creature's own id, so it has to contain that id if the
    // probe is to pass the creature itself.
    const options = { ignoreIds: creature.probeIgnores ?? new Set(creature.id === undefined ? [] : [creature.id]) };
    for (const lane of PROBE_LANES) {
      laneStart.copy(start).addScaledVector(side, lane);
      if (this.contact(laneStart, laneEnd.copy(end).addScaledVector(side, lane), options)) return false;
    }
    return true;
  }

  state() {
    return { bodies: this.bodies.size, enabled: [...this.bodies.keys()] };
  }

  /** The bodies are chosen first: the world's own ray would walk the ground's height fields too. */
  private bodyContact(from: Vector3, to: Vector3, ignored?: ReadonlySet<string> | null): ColliderContact | null {
    const { bodies } = this.physics.world;
    emptyList(nearBodies);
    for (let index = 0; index < bodies.length; index++) {
      const body = bodies[index]!;
      // Bodies with a visual mesh are left to their contact source. The bounding sphere is a cheap
      // first test before the exact cast.
      if (body.cellRaycastUsesVisualMesh || !segmentWithinRadius(from, to, body.position, body.boundingRadius))
        continue;
      const record = recordOf(body);
      // Untagged bodies never become candidates, and ignored ones drop out before the cast, since
      // it returns only the closest hit.
      if (record && !isIgnored(record, ignored)) nearBodies.push(body);
    }
    if (nearBodies.length === 0) return null;
    caster.cast(nearBodies, copyPoint(from, rayFrom), copyPoint(to, rayTo), RAY_FILTER, 'closest', crossing);
    const record = crossing.body && recordOf(crossing.body);
    if (!record) return null;
    // The fraction makes the hit comparable with those of contact sources: 3 m along a segment of
    // 12 m gives 0.25.
    return {
      fraction: crossing.distance / from.distanceTo(to),
      point: new Vector3().copy(crossing.hitPointWorld),
      normal: new Vector3().copy(crossing.hitNormalWorld),
      colliderId: record.id,
      targetId: record.targetId ?? record.id,
      ownerId: record.ownerId ?? record.owner ?? null,
    };
  }
}

/**
 * The first tag present wins. A fallen cell carries a bare id, which is wrapped to look like the
 * other records.
 */
function recordOf({ cellOrganelle, cellTraffic, cellNativeDebris, cellFallingCell }: Body): BodyRecord | undefined {
  const fallen = cellFallingCell === undefined ? undefined : { id: cellFallingCell };
  return cellOrganelle ?? cellTraffic ?? cellNativeDebris ?? fallen;
}

function holds(ids: ReadonlySet<string> | null | undefined, id: string | null | undefined): boolean {
  return typeof id === 'string' && !!ids?.has(id);
}

/**
 * One match among the four names is enough, so ignoring an owner passes all bodies that name it.
 */
function isIgnored({ id, targetId, ownerId, owner }: BodyRecord, ids?: ReadonlySet<string> | null): boolean {
  return holds(ids, id) || holds(ids, targetId) || holds(ids, ownerId) || holds(ids, owner);
}

function nearer(
  best: ColliderContact | null,
  other: SourceContact | null | undefined,
  from: Vector3,
  ignored?: ReadonlySet<string> | null,
): ColliderContact | null {
  // On a tie the earlier contact stays: at 0.4 against 0.4 a tagged body wins over a contact
  // source.
  if (!other || (best && other.fraction >= best.fraction)) return best;
  const { hit, id, colliderId, ownerId, normal, point } = other;
  if (holds(ignored, hit?.id) || holds(ignored, ownerId)) return best;
  // Fills what a source may leave out. Without a normal, the surface is taken to face the start of
  // the segment.
  return {
    ...other,
    colliderId: colliderId ?? id ?? hit?.id,
    targetId: hit?.id ?? id,
    ownerId: ownerId ?? hit?.ownerId ?? null,
    normal: normal ?? from.clone().sub(point).normalize(),
  };
}
