import type { Shape } from 'cannon-es';
import type { Mesh } from 'three';
import type { WorldProfile } from '../../../catalogues/maps';
import type { GameEntity } from '../../contracts/game-entity';
import type {
  CapturedActor,
  CapturedSpawn,
  CapturedStructure,
  OriginalWorldSnapshot,
  SnapshotSummary,
  SourceInfo,
} from '../../contracts/original-world';
import type { CapturedShape, PlainRecord, SourceRecipe } from '../../contracts/structure-blueprint';
import type { FactoryRecord } from '../../contracts/structure-context';
import type { DestructibleStructure } from '../../structures/model/destructible-structure';
import { captureActor, captureFields } from './captured-actor';
import { captureBody, captureBounds } from './captured-body';
import { captureGroups } from './captured-groups';
import { type BoundaryParts, captureBoundary, captureDecor } from './captured-surroundings';
import { CapturedTerrain, type TerrainSource } from './captured-terrain';
import { classNameOf } from './class-name';
import { traceFactories } from './factory-roles';
import { freezeDeep, toPlainData } from './plain-data';
import { SourceCatalogue } from './source-catalogue';
import { captureStructureBlueprint } from './structure-blueprint';

/** The finished flat map, as its owner hands it over. */
export interface OriginalWorldSource extends TerrainSource {
  profile: Readonly<WorldProfile>;
  seed: number;
  /** The placement of the tank, with `position`, `yaw` and `originalTankSpawn`. */
  spawn: object;
  reservations?: readonly object[];
  roads?: readonly object[];
  rail?: object;
  railProfile?: ArrayLike<number>;
  puddles?: readonly object[];
  sites?: readonly object[];
  frontierSites?: readonly object[];
  villages?: readonly object[];
  tsarMountain?: object;
  guards?: readonly object[];
  /** Everything that can be hit, in the order of its making. */
  entities?: readonly GameEntity[];
  decor?: readonly Mesh[];
  boundary?: BoundaryParts;
  groups?: Readonly<Record<string, object | null | undefined>>;
  recipes?: ReadonlyMap<object, SourceRecipe>;
  factoryRecords?: readonly FactoryRecord[];
  sourceState?: object;
}

/** What a structure built by its own builder goes on from. */
const STRUCTURE_STATE_KEYS = [
  'phase',
  'countdown',
  'flightAge',
  'floating',
  'sinking',
  'compartments',
  'hp',
  'hpMax',
  'core',
  'stages',
  'engines',
  'burnTime',
  'heatTime',
  'detonated',
  'cool',
  'time',
  'age',
] as const;

/** Writes the whole map down. It reads only: nothing is moved, built or drawn by lot. */
export function captureOriginalWorld(source: OriginalWorldSource): OriginalWorldSnapshot {
  const terrain = new CapturedTerrain(source);
  const catalogue = new SourceCatalogue();
  const { identities, sourceCounts } = nameEntities(source.entities ?? []);
  const idOf = new Map([...identities].map(([entity, { sourceId }]) => [entity as object, sourceId]));
  const recipes = new Map(source.recipes);
  const factories = traceFactories(source.factoryRecords ?? [], idOf, recipes);

  const structures: CapturedStructure[] = [];
  const actors: CapturedActor[] = [];
  for (const [entity, { sourceId, kind }] of identities) {
    const recipe = recipes.get(entity) ?? null;
    if (isStructure(entity)) structures.push(captureStructure(entity, sourceId, recipe, catalogue));
    else actors.push(captureActor(entity, { sourceId, kind, recipe }, catalogue));
  }
  const decor = (source.decor ?? []).map((mesh, index) => captureDecor(mesh, index, catalogue));
  const boundary = source.boundary ? captureBoundary(source.boundary, catalogue) : null;

  const data = freezeDeep({
    version: 1 as const,
    source: describeSource(source, terrain),
    ...capturePlaces(source),
    groups: captureGroups(source.groups ?? {}, idOf),
    factories,
    structures,
    actors,
    decor,
    boundary,
    sourceCounts,
  });
  const catalog = () => catalogue.state();
  return Object.freeze({
    ...data,
    terrain,
    geometry: (ref: string) => catalogue.findGeometry(ref),
    copyGeometry: (ref: string) => catalogue.findGeometry(ref).clone(),
    material: (ref: string) => catalogue.findMaterial(ref),
    catalog,
    summary: () => summarise({ ...data, terrain, catalog }),
  });
}

interface EntityIdentity {
  sourceId: string;
  kind: string;
}

/** Each entity once, in the order of its making, with a name made of its kind and a number. */
function nameEntities(entities: readonly GameEntity[]): {
  identities: Map<GameEntity, EntityIdentity>;
  sourceCounts: Record<string, number>;
} {
  const identities = new Map<GameEntity, EntityIdentity>();
  const sourceCounts: Record<string, number> = {};
  for (const entity of entities) {
    if (identities.has(entity)) continue;
    const kind = entity.kind ?? classNameOf(entity);
    const number = sourceCounts[kind] ?? 0;
    sourceCounts[kind] = number + 1;
    identities.set(entity, { sourceId: `source-${kind}-${number}`, kind });
  }
  return { identities, sourceCounts };
}

function isStructure(entity: GameEntity): entity is DestructibleStructure {
  const { parts, g, body, sequence } = entity as Partial<DestructibleStructure>;
  return parts instanceof Map && g !== undefined && body !== undefined && Number.isFinite(sequence);
}

function captureStructure(
  structure: DestructibleStructure,
  sourceId: string,
  recipe: SourceRecipe | null,
  catalogue: SourceCatalogue,
): CapturedStructure {
  const { parts, body, g } = structure;
  const blueprint = captureStructureBlueprint(structure, { sourceId, geometryRef: catalogue.geometryRef, recipe });
  // The parts' shapes are the body's: once is enough.
  const shapes = new Map<Shape, CapturedShape>();
  const captured = blueprint.hydration === 'parts' ? blueprint.parts : (blueprint.partBlueprint?.parts ?? []);
  for (const { id, shape } of captured) {
    const live = parts.get(id)?.shape;
    if (live && shape) shapes.set(live, shape);
  }
  return {
    ...blueprint,
    bounds: captureBounds(body, g),
    sourceState: captureFields(structure, STRUCTURE_STATE_KEYS),
    body: captureBody(body, shapes),
  };
}

function describeSource(
  { profile, seed, sourceState = {} }: OriginalWorldSource,
  terrain: CapturedTerrain,
): SourceInfo {
  const { width, depth, cell, segments, depthSegments } = terrain;
  const state = toPlainData(sourceState) as PlainRecord;
  return { world: profile.id, seed: seed >>> 0, width, depth, cell, segments, depthSegments, state };
}

/** The lists and records that tell where everything lies. */
function capturePlaces(source: OriginalWorldSource) {
  const { rail, railProfile, tsarMountain } = source;
  const list = <K extends 'reservations' | 'roads' | 'puddles' | 'sites' | 'frontierSites' | 'villages' | 'guards'>(
    name: K,
  ) => toPlainData(source[name] ?? []) as unknown as OriginalWorldSnapshot[K];
  return {
    spawn: toPlainData(source.spawn) as unknown as CapturedSpawn,
    reservations: list('reservations'),
    roads: list('roads'),
    rail: rail ? (toPlainData(pickRail(rail)) as unknown as OriginalWorldSnapshot['rail']) : null,
    railProfile: railProfile ? (toPlainData(railProfile) as number[]) : null,
    puddles: list('puddles'),
    sites: list('sites'),
    frontierSites: list('frontierSites'),
    villages: list('villages'),
    tsarMountain: tsarMountain ? (toPlainData(tsarMountain) as PlainRecord) : null,
    guards: list('guards'),
  };
}

function pickRail({ length, closed, points }: Partial<NonNullable<OriginalWorldSnapshot['rail']>>) {
  return { length, closed, points };
}

function summarise(
  snapshot: Omit<OriginalWorldSnapshot, 'geometry' | 'copyGeometry' | 'material' | 'summary'>,
): SnapshotSummary {
  const { version, source, terrain, spawn, structures, actors, sourceCounts, roads, rail, sites, decor } = snapshot;
  const { pointCount, faceCount, hash, baselineHash, colorHash } = terrain;
  const native = structures.filter((structure) => structure.hydration === 'native-factory');
  return {
    version,
    source,
    terrain: { pointCount, faceCount, hash, baselineHash, colorHash },
    spawn,
    actors: actors.length,
    structures: structures.length,
    hydratedParts: structures.length - native.length,
    nativeFactories: native.map(({ sourceId, kind, recipe, nativeFactory: { reasons } }) => ({
      sourceId,
      kind,
      recipe,
      reasons,
    })),
    sourceCounts,
    roads: roads.length,
    railPoints: rail?.points.length ?? 0,
    sites: sites.length,
    decor: decor.length,
    catalog: snapshot.catalog(),
  };
}
