import { CROSSING_PAD } from '../../../catalogues/landmark-sites';
import type { PointXZ } from '../../../math/vectors';
import type { FlatLand } from '../../flat-world/ground/flat-land';
import { RAIL_X } from '../../flat-world/ground/rail/straight-rail';
import { gradeTerrain } from '../../flat-world/sites/terrain-grading';
import { findRailCrossings } from '../../structures/sites/rail-crossings';
import type { FlatGame } from './flat-game';

/** Ground so near to the rails stays so far below their deck, m. */
const RAIL_BED = { reach: 7, depth: 0.15 } as const;

/** Levels the ground where roads may cross the railway. */
export function levelCrossings({ terrain, places }: FlatGame): void {
  const { railRoute, halfZ } = terrain;
  const crossings = findRailCrossings({
    route: railRoute,
    railX: RAIL_X,
    railHeight: (z) => terrain.railHeight(z),
    halfDepth: halfZ,
    height: (x, z) => terrain.terrainHeight(x, z),
    clear: (x, z, r = 12) => places.isFreeSpot(x, z, r),
  });
  places.crossings.push(...crossings);
  const { length, width, feather } = CROSSING_PAD;
  const padRadius = Math.hypot(length + feather, width + feather);
  for (const crossing of crossings) {
    const { x, y, z } = crossing;
    if (railRoute) gradeTerrain(terrain, places, x, z, y, padRadius, { feather: 0, overRail: true, pad: crossing });
    else gradeTerrain(terrain, places, x, z, y, 9, { feather: 18, overRail: true });
    uncoverRails(terrain, crossing, padRadius);
  }
}

/** A level crossing must not bury rails that climb through it. */
function uncoverRails(terrain: FlatLand, { x, z }: PointXZ, reach: number): void {
  const { railRoute } = terrain;
  const range = terrain.reshape(x, z, reach, (pointX, pointZ, height) => {
    if (terrain.railDistance(pointX, pointZ) > RAIL_BED.reach) return undefined;
    const deck = railRoute?.nearest(pointX, pointZ)?.y ?? terrain.railHeight(pointZ);
    return Math.min(height, deck - RAIL_BED.depth);
  });
  terrain.refresh(...range);
}
