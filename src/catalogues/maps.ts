import type { MapId } from './ids';

export interface WorldProfile {
  id: MapId;
  name: string;
  /** The flat map's extents in metres; the globe is made from a flat map too. */
  width: number;
  depth: number;
  /** How many the population of the flat map aims for. */
  trees: number;
  settlements: number;
  /** Whether the map has the wide map's outer frontier. */
  frontier: boolean;
  /** The flat map whose content a globe carries. */
  contentProfile?: MapId;
  geometry?: 'sphere';
  /** m */
  radius?: number;
}

const wide = { width: 1000, depth: 1300, trees: 320, settlements: 10, frontier: true } as const;

export const WorldTable: Readonly<Record<MapId, Readonly<WorldProfile>>> = {
  classic: {
    id: 'classic',
    name: 'Уютная аркада',
    width: 480,
    depth: 480,
    trees: 170,
    settlements: 4,
    frontier: false,
  },
  wide: { id: 'wide', name: 'Большой корвант', ...wide },
  'arcade-globe': {
    id: 'arcade-globe',
    name: 'Первая карта · глобус',
    ...wide,
    contentProfile: 'wide',
    geometry: 'sphere',
    radius: 520,
  },
};

export function isMapId(id: string): id is MapId {
  return Object.hasOwn(WorldTable, id);
}

/** The map's record; any other text means the wide map. */
export function worldProfile(id: string): Readonly<WorldProfile> {
  return WorldTable[isMapId(id) ? id : 'wide'];
}

/** Lays the wide map's size over a copy of the record. */
export function mergeWorldSize<T extends object>(record: T = {} as T): T & { width: number; depth: number } {
  return { ...record, width: wide.width, depth: wide.depth };
}
