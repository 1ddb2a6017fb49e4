import type { HeightAt } from '../../../engine/contracts/ground-queries';
import type { PointXZ } from '../../../math/vectors';
import { SPECIES } from '../creatures/species';
import type { GalleryZone } from '../galleries/gallery-zones';
import type { UnderworldLayout } from '../layout/underworld-layout';
import { type CaveRoom, roomSpot } from '../rock/room-plan';
import type { CrystalSlot } from './crystal-piece';
import type { CrystalStyle } from './crystal-prism';

/** A cluster that is wanted in the lowest roof well above a floor. */
export interface ClusterSite extends PointXZ {
  floor: number;
  phase: number;
  style: CrystalStyle;
  slots: readonly CrystalSlot[];
  /** Id of its gallery zone. */
  place?: string;
  /** Only the cavern's own roof will do, no room's vault. */
  shell?: boolean;
}

interface StoneSeed extends PointXZ {
  length: number;
  width: number;
  phase: number;
}

const USUAL_SLOTS: readonly CrystalSlot[] = [
  [0, 0, 12.5, 2.7],
  [-4.2, 1.3, 8.7, 2],
  [3.8, 1, 9.8, 2.1],
  [-1.9, -3.2, 6.6, 1.6],
  [2.1, -3.3, 7.4, 1.6],
];
const WORKING_SLOTS: readonly CrystalSlot[] = [
  [0, 0, 16.5, 3.5],
  [-4.2, 1.3, 10.7, 2.3],
  [3.8, 1, 12.8, 2.6],
  [-1.9, -3.2, 8.6, 1.7],
  [2.1, -3.3, 9.4, 1.8],
];
const STALACTITES = 80;
/** Kept free round the shaft's axis, m. */
const SHAFT_CLEARANCE = 40;

function stoneCeilingSeeds({ grid, shaft }: Pick<UnderworldLayout, 'grid' | 'shaft'>): StoneSeed[] {
  return Array.from({ length: STALACTITES }, (_, index) => ({
    x: 0.85 * grid.half * Math.sin(4.3 * index),
    z: 0.85 * grid.halfZ * Math.cos(2.8 * index),
    length: 16 + 5 * (index % 4),
    width: 8,
    phase: 0.79 * index,
  })).filter(({ x, z }) => Math.hypot(x - shaft.x, z - shaft.z) >= SHAFT_CLEARANCE);
}

/** Stalactites, then the rooms' rubies, then those over the foundry's creatures. */
export function clusterSites(
  layout: UnderworldLayout,
  rooms: readonly CaveRoom[],
  zones: readonly GalleryZone[],
  height: HeightAt,
): ClusterSite[] {
  const sites = stoneCeilingSeeds(layout).map(
    ({ x, z, length, width, phase }): ClusterSite => ({
      x,
      z,
      floor: height(x, z),
      phase,
      style: 'stone',
      slots: [[0, 0, length, width]],
      shell: true,
    }),
  );
  rooms.forEach((room, index) => {
    const zone = zones.find((candidate) => candidate.room === room.id);
    const spots = zone?.ruby ?? [roomSpot(room, -22, -17), roomSpot(room, 20, -12), roomSpot(room, 0, 17)];
    const slots = zone ? WORKING_SLOTS : USUAL_SLOTS;
    spots.forEach(({ x, y, z }, spot) => {
      sites.push({ x, z, floor: y, phase: 1.7 * index + 0.9 * spot, style: 'ruby', slots, place: zone?.id });
    });
  });
  layout.creatures.forEach(({ type, x, z }, index) => {
    if (index % 2 || SPECIES[type].flies) return;
    sites.push({ x: x + 12, z: z + 7, floor: height(x, z), phase: 0.7 * index, style: 'ruby', slots: USUAL_SLOTS });
  });
  return sites;
}
