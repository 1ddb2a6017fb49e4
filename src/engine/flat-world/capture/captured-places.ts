/*
 * Copies the layout of the map into a plain record for the snapshot. capturePlaces sends each part
 * of the source through toPlainData; an absent list is treated as an empty one and an absent
 * single thing becomes null, so the record has the same keys whatever the source lacks.
 */
import type { CapturedSpawn, OriginalWorldSnapshot } from '../../contracts/original-world';
import type { PlainRecord } from '../../contracts/structure-blueprint';
import { toPlainData } from './plain-data';

/** Where everything lies, as the map's owner keeps it. */
export interface PlacesSource {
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
}

export function capturePlaces(source: PlacesSource) {
  const { rail, railProfile, tsarMountain } = source;
  // The name picks both the field to read and the type of the result. The cast checks nothing at
  // run time: the source has to hold the right members already.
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

/**
 * Only these three fields go on to toPlainData; whatever else the rail object carries stays out of
 * the snapshot.
 */
function pickRail({ length, closed, points }: Partial<NonNullable<OriginalWorldSnapshot['rail']>>) {
  return { length, closed, points };
}
