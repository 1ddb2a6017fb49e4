import type { OriginalWorldSnapshot } from '../../../engine/contracts/original-world';
import type { SiteRecord } from './surface-site';

export const SPAWN_SITE = 'source-spawn';

/** The map's own sites, then those that the globe adds: the yard, the start, and the summit that becomes a volcano. */
export function sourceSiteRecords(snapshot: OriginalWorldSnapshot, spawn: Omit<SiteRecord, 'id'>): SiteRecord[] {
  const records: SiteRecord[] = snapshot.sites.filter(({ x, z }) => Number.isFinite(x) && Number.isFinite(z));
  const find = (id: string) => records.find((record) => record.id === id);

  const args = snapshot.factories.find(({ factory }) => factory === 'PhysicsYard')?.args;
  const yard = args && typeof args === 'object' && 'position' in args ? placeIn(args.position) : undefined;
  if (yard && !find('yard')) records.push({ ...yard, id: 'yard', name: 'ФИЗИЧЕСКИЙ ДВОР', r: 21 });

  records.push({ ...spawn, id: SPAWN_SITE, name: 'СТАРТОВАЯ ПЛОЩАДКА', r: 26 });

  const summit = find('bigdish') ?? placeIn(snapshot.tsarMountain);
  if (summit && !find('volcano')) {
    records.push({ ...summit, id: 'volcano', name: 'ВУЛКАН / ВОЗВРАЩЕНИЕ', r: summit.r ?? summit.radius ?? 90 });
  }
  return records;
}

/** The capture keeps a vector as three numbers, and any other place as a record. */
function placeIn(data: unknown): Omit<SiteRecord, 'id'> | undefined {
  if (Array.isArray(data)) return placeIn({ x: data[0], y: data[1], z: data[2] });
  if (!data || typeof data !== 'object' || !('x' in data && 'z' in data)) return undefined;
  const { x, z } = data;
  return typeof x === 'number' && typeof z === 'number' ? { ...data, x, z } : undefined;
}
