import type { OriginalWorldSnapshot, SnapshotSummary } from '../../contracts/original-world';

/** The snapshot in figures, for whoever checks that a globe has everything of its map. */
export function summarise(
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
