import { lerp, smoothRamp } from '../../../../math/scalars';
import type { PointXZ, Triple } from '../../../../math/vectors';
import { DestructibleStructure } from '../../../structures/model/destructible-structure';
import { Tree } from '../../scenery/tree';
import type { PopulationContext } from './population-context';

/** m */
const HALF_LENGTH = 65;
const STEP = 13;
const SLAB = 12.9;
const THICKNESS = 0.3;
const PROUD = 0.06;
/** Between a slab's face and its ground. */
const ROUGHEST = 0.5;
const FROM_HANGAR = 49;
const BEACONS = 70;
/** The land is levelled this far to either side, and fades out over as much again. */
const SHOULDER = 10;
/** It climbs and falls with the mean of so much land before and behind. */
const SMOOTHING = [-20, -10, 0, 10, 20];
const RAIL_CLEARANCE = 22;
const HOUSE_CLEARANCE = 20;
/** From the rails' middle to the foot of their bed. */
const RAIL_BED = 4.5;
const SLAB_PROBES = [-6.4, -3.2, 0, 3.2, 6.4];

/**
 * A strip before the wide map's hangar. It comes last of all: it takes the land as the villages and woods have left it,
 * and ends where rails or houses stand in its way.
 */
export function layRunway(context: PopulationContext): void {
  const { terrain, places, registry, contexts } = context;
  const hangar = places.site('hangar');
  if (!hangar || !places.site('airport')) return;
  const [x, z] = [hangar.x, hangar.z + FROM_HANGAR];
  const neighbours = registry.entities.filter(({ kind }) => kind === 'house' || kind === 'traffic');
  const isFree = (place: PointXZ): boolean =>
    terrain.railDistance(place.x, place.z) > RAIL_CLEARANCE &&
    neighbours.every(({ pos }) => Math.hypot(pos.x - place.x, pos.z - place.z) > HOUSE_CLEARANCE);
  const isBuiltOn = (placeX: number, placeZ: number): boolean =>
    terrain.railDistance(placeX, placeZ) < RAIL_BED ||
    neighbours.some(({ kind, pos, hitR }) => kind === 'house' && Math.hypot(pos.x - placeX, pos.z - placeZ) < hitR);

  for (const entity of registry.entities) {
    const isInTheWay = Math.abs(entity.pos.x - x) < BEACONS && Math.abs(entity.pos.z - z) < SHOULDER;
    if (isInTheWay && entity instanceof Tree) entity.remove();
  }
  levelStrip(context, x, z, isFree);

  const y = terrain.terrainHeight(x, z);
  const options = { x, y, z, kind: 'runway', name: 'ПОЛОСА ЗАКРЫТА', reward: 180 } as const;
  const runway = new DestructibleStructure(contexts.structure(), options);
  const height = (dx: number, dz: number): number => terrain.terrainHeight(x + dx, z + dz) - y;
  for (let along = -HALF_LENGTH; along <= HALF_LENGTH; along += STEP) {
    if (SLAB_PROBES.some((dx) => SLAB_PROBES.some((dz) => isBuiltOn(x + along + dx, z + dz)))) continue;
    const eastward = (height(along + 6, 0) - height(along - 6, 0)) / 12;
    const southward = (height(along, 6) - height(along, -6)) / 12;
    const rotation: Triple = [-Math.atan(southward), 0, Math.atan(eastward)];
    const middle = height(along, 0);
    // On a crest or a slope's foot the land would grow through a slab that only touched its middle.
    const bulges = SLAB_PROBES.flatMap((dx) =>
      SLAB_PROBES.map((dz) => height(along + dx, dz) - middle - dx * eastward - dz * southward),
    );
    const [lowest, highest] = [Math.min(...bulges), Math.max(...bulges)];
    const rise = PROUD + Math.min(THICKNESS, highest);
    // The land was not levelled here: the slab would stand on it like a table, or lie under it.
    if (Math.max(rise - lowest, highest - rise) > ROUGHEST) continue;
    const level = middle + rise;
    const depth = Math.max(THICKNESS, rise - lowest);
    const slab = { tag: 'tarmac', hp: 95, collide: false, rotation };
    const slabId = runway.part(0x5e6c68, [SLAB, depth, 13], [along, level - depth / 2, 0], slab);
    const mark = { tag: 'mark', hp: 15, collide: false, rotation, supports: [slabId] };
    runway.part(0xe2dbc0, [4, 0.08, 0.6], [along, level + 0.02, 0], mark);
  }
  for (const end of [-BEACONS, BEACONS]) {
    if (!isFree({ x: x + end, z })) continue;
    runway.part(0xe4b859, [0.3, 3, 0.3], [end, height(end, 0) + 1.5, 0], { tag: 'beacon', hp: 20 });
  }
  places.landmarks.push(runway.batch());
}

function levelStrip({ terrain }: PopulationContext, x: number, z: number, isFree: (place: PointXZ) => boolean): void {
  const profile = new Map<number, number>();
  for (let along = -100; along <= 100; along++) {
    const lands = SMOOTHING.map((offset) => terrain.terrainHeight(x + along + offset, z));
    profile.set(along, lands.reduce((sum, land) => sum + land, 0) / lands.length);
  }
  const range = terrain.reshape(x, z, HALF_LENGTH + 2 * SHOULDER, (pointX, pointZ, height) => {
    const across = Math.abs(pointZ - z);
    const beyond = Math.max(0, Math.abs(pointX - x) - HALF_LENGTH - 5);
    const weight = smoothRamp((2 * SHOULDER - Math.hypot(across, beyond)) / SHOULDER);
    const level = profile.get(Math.round(pointX - x));
    return weight > 0 && level !== undefined && isFree({ x: pointX, z: pointZ })
      ? lerp(height, level, weight)
      : undefined;
  });
  terrain.refresh(...range);
}
