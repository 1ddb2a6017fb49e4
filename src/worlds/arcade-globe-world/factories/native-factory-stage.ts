import type { GameEntity, Updatable } from '../../../engine/contracts/game-entity';
import type { CapturedStructure, FactoryGroup, OriginalWorldSnapshot } from '../../../engine/contracts/original-world';
import type { Apocalypse } from '../../../engine/contracts/worlds/apocalypse';
import { Holdings } from '../content/holdings';
import { isStepped, isUpdatable } from '../content/population';
import { groupAnchorPose, sourceAnchorFrame } from './anchor-frames';
import { matchCapture, resolveRoles } from './captured-roles';
import { type FactoryArguments, nativeFactoryAdapters, noSystems } from './factory-adapters';
import type { StageContext, StageHost } from './stage-context';
import { sourceSiteOnSphere, volcanoSiteContext } from './volcano-site';

type StageEntity = GameEntity & { sourceId?: string; preStep?(dt: number): void };

interface RebuiltGroup {
  readonly record: FactoryGroup;
  readonly result: object;
  readonly entities: readonly StageEntity[];
}

interface PendingGroup {
  groupId: string;
  factory: string;
  sourceIds: string[];
  reason: string;
}

/**
 * Runs each builder that the flat map recorded once more, on the sphere, and holds the result against the capture. It
 * steps what it has built, and the apocalypse.
 */
export class NativeFactoryStage {
  readonly entities = new Set<StageEntity>();
  readonly systems = noSystems();
  readonly sourceEntities = new Map<string, GameEntity>();
  readonly groups: RebuiltGroup[] = [];
  /** Groups whose builder has no adapter. */
  readonly pending: PendingGroup[] = [];
  readonly unsupportedSourceIds: readonly string[];
  apocalypse: Apocalypse | null = null;
  disposed = false;
  private readonly ctx: StageContext;
  private readonly holdings: Holdings;
  private readonly updaters = new Set<Updatable>();
  /** Those that push before the physics step. */
  private readonly steered: StageEntity[] = [];
  private bootstrapping = true;
  private derivedSequence = 0;
  private starting?: Promise<Apocalypse | null>;

  constructor(
    private readonly host: StageHost,
    private readonly snapshot: OriginalWorldSnapshot = host.surface.originalWorld,
  ) {
    if (!snapshot.factories) throw new Error('Actual source factory records and originalFrame are required');
    const register = (entity: GameEntity): void => this.register(entity);
    this.ctx = {
      ...host,
      poseForStructure: (anchor) => sourceAnchorFrame(host.surface, anchor),
      register,
      registerBird: register,
      registerFlock: (flock) => void this.updaters.add(flock),
    };
    this.holdings = new Holdings(host.scene, host.physics);
    const captured = new Map(snapshot.structures.map((structure) => [structure.sourceId, structure]));
    try {
      for (const record of snapshot.factories) this.build(record, captured);
    } catch (error) {
      this.holdings.claimNew();
      this.dispose();
      throw error;
    }
    this.holdings.claimNew();
    const left = snapshot.structures.filter(
      ({ hydration, sourceId }) => hydration === 'native-factory' && !this.sourceEntities.has(sourceId),
    );
    const ids = [...left.map(({ sourceId }) => sourceId), ...this.pending.flatMap(({ sourceIds }) => sourceIds)];
    this.unsupportedSourceIds = [...new Set(ids)];
    this.bootstrapping = false;
  }

  preStep(dt: number): void {
    for (const entity of this.steered) if (entity.alive) entity.preStep?.(dt);
  }

  /** After the physics step. */
  update(dt: number): void {
    if (this.disposed || !(dt > 0)) return;
    this.apocalypse?.update(dt);
    for (const updater of this.updaters) if (isStepped(updater)) updater.update(dt);
  }

  /** Null when the globe was given up meanwhile. After a failure it may be tried again. */
  startApocalypse(): Promise<Apocalypse | null> {
    this.starting ??= this.loadApocalypse().catch((error: unknown) => {
      this.starting = undefined;
      throw error;
    });
    return this.starting;
  }

  state() {
    const { systems, pending, unsupportedSourceIds } = this;
    const complete = pending.length === 0 && unsupportedSourceIds.length === 0;
    return {
      scope: 'captured-native-factories',
      groups: this.groups.map(({ record: { groupId, factory }, entities }) => ({
        groupId,
        factory,
        sourceIds: entities.map(({ sourceId }) => sourceId),
        entities: entities.length,
        parts: entities.reduce((sum, { parts }) => sum + (parts?.size ?? 0), 0),
      })),
      consumedSourceIds: [...this.sourceEntities.keys()],
      unsupportedSourceIds: [...unsupportedSourceIds],
      pending: structuredClone(pending),
      spaceport: systems.spaceport?.rocket.snapshot() ?? null,
      ships: systems.climateShips.map((ship) => ship.snapshot()),
      cableway: systems.cableway?.snapshot() ?? null,
      yard: systems.physicalYard?.snapshot() ?? null,
      airship: systems.airship?.snapshot() ?? null,
      gate: systems.gate?.snapshot() ?? null,
      coop: systems.coop?.flock.state() ?? null,
      apocalypse: this.apocalypse?.state() ?? null,
      rockslides: systems.rockslides.map(({ rig }) => ({ released: rig.released, rocks: rig.rocks.length })),
      unimplementedFlows: [],
      factoryCoverageComplete: complete,
      complete,
    };
  }

  dispose(): void {
    if (this.disposed) return;
    this.disposed = true;
    this.apocalypse?.dispose?.();
    this.holdings.release();
    for (const entity of this.entities) this.holdings.drop(entity);
    this.systems.cableway?.line.geometry.dispose();
  }

  private build(record: FactoryGroup, captured: ReadonlyMap<string, CapturedStructure>): void {
    const { groupId, factory } = record;
    const adapter = nativeFactoryAdapters[factory];
    const sourceIds = [...new Set(Object.values(record.roles))];
    if (!adapter) {
      this.pending.push({
        groupId,
        factory,
        sourceIds,
        reason: 'Native factory adapter not implemented by this module',
      });
      return;
    }
    if (!record.args || sourceIds.length === 0) {
      throw new Error(`Captured native factory arguments/roles are missing: ${groupId}`);
    }
    const taken = sourceIds.find((sourceId) => this.sourceEntities.has(sourceId));
    if (taken) throw new Error(`Source entity occurs in two native factory groups: ${taken}`);

    // Builders write into their sites, and the capture is read only.
    const args = structuredClone(record.args) as unknown as FactoryArguments;
    const { groupAnchor } = args;
    const ctx: StageContext = groupAnchor
      ? { ...this.ctx, poseForStructure: (pose) => groupAnchorPose(this.host.surface, groupAnchor, pose) }
      : this.ctx;
    const known = this.entities.size;
    const result = adapter(ctx, args, this.systems);
    const entities = [...this.entities].slice(known);

    for (const [sourceId, entity] of resolveRoles(record, result, this.entities)) {
      const structure = captured.get(sourceId);
      if (structure) matchCapture(entity, structure);
      this.sourceEntities.set(sourceId, Object.assign(entity, { sourceId, sourceFactory: factory }));
    }
    if (entities.some(({ sourceId }) => !sourceId)) throw new Error(`Captured roles omit a rebuilt entity: ${groupId}`);
    if (isUpdatable(result)) this.updaters.add(result);
    this.groups.push({ record, result, entities });
  }

  private register(entity: StageEntity): void {
    if (this.entities.has(entity)) return;
    this.entities.add(entity);
    if (isUpdatable(entity)) this.updaters.add(entity);
    if (this.bootstrapping) {
      if (entity.preStep) this.steered.push(entity);
      return;
    }
    const sourceId = `derived-source-${++this.derivedSequence}-${entity.kind}`;
    this.host.onSourceEntity(Object.assign(entity, { sourceId, sourceDerived: true }));
  }

  private async loadApocalypse(): Promise<Apocalypse | null> {
    const { ctx, snapshot, holdings } = this;
    const site = snapshot.sites.find(({ id }) => id === 'bigdish');
    if (!site) throw new Error('Captured original bigdish site is required');
    const context = volcanoSiteContext({ ...ctx, seed: snapshot.source.seed }, sourceSiteOnSphere(ctx.surface, site));
    holdings.ignorePresent();
    const apocalypse = await ctx.loadApocalypse(context, {
      summit: { ...site, x: 0, y: 0, z: 0 },
      dish: this.systems.dish,
    });
    holdings.claimNew();
    if (this.disposed) {
      apocalypse.dispose?.();
      holdings.release();
      return null;
    }
    this.apocalypse = apocalypse;
    return apocalypse;
  }
}
