import type { Mesh } from 'three';
import type { WorldProfile } from '../../../catalogues/maps';
import type { GameEntity } from '../../contracts/game-entity';
import type {
  CapturedActor,
  CapturedStructure,
  OriginalWorldSnapshot,
  SourceInfo,
} from '../../contracts/original-world';
import type { PlainRecord, SourceRecipe } from '../../contracts/structure-blueprint';
import type { FactoryRecord } from '../../contracts/structure-context';
import type { DestructibleStructure } from '../../structures/model/destructible-structure';
import { captureActor } from './captured-actor';
import { captureGroups } from './captured-groups';
import { capturePlaces, type PlacesSource } from './captured-places';
import { captureStructure } from './captured-structure';
import { type BoundaryParts, captureBoundary, captureDecor } from './captured-surroundings';
import { CapturedTerrain, type TerrainSource } from './captured-terrain';
import { classNameOf } from './class-name';
import { traceFactories } from './factory-roles';
import { freezeDeep, toPlainData } from './plain-data';
import { summarise } from './snapshot-summary';
import { SourceCatalogue } from './source-catalogue';

/** The finished flat map, as its owner hands it over. */
export interface OriginalWorldSource extends TerrainSource, PlacesSource {
  profile: Readonly<WorldProfile>;
  seed: number;
  /** Everything that can be hit, in the order of its making. */
  entities?: readonly GameEntity[];
  decor?: readonly Mesh[];
  boundary?: BoundaryParts;
  groups?: Readonly<Record<string, object | null | undefined>>;
  recipes?: ReadonlyMap<object, SourceRecipe>;
  factoryRecords?: readonly FactoryRecord[];
  sourceState?: object;
}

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

function describeSource(
  { profile, seed, sourceState = {} }: OriginalWorldSource,
  terrain: CapturedTerrain,
): SourceInfo {
  const { width, depth, cell, segments, depthSegments } = terrain;
  const state = toPlainData(sourceState) as PlainRecord;
  return { world: profile.id, seed: seed >>> 0, width, depth, cell, segments, depthSegments, state };
}
