import { Vector3 } from 'three';
import type { GameRandom } from '../../../math/random-streams';
import type { FlatTerrain, Placement } from '../../contracts/flat-terrain';

interface FreeSpotContext {
  terrain: Pick<FlatTerrain, 'half' | 'halfZ' | 'terrainHeight' | 'terrainNormal' | 'railDistance'>;
  places: Placement;
  /** The map's stream: every try takes two draws, whether the place will do or not. */
  random: GameRandom;
}

const TRIES = 90;
const EDGE = 24; // m
const LOWEST = 2.5; // m
const HIGHEST = 44; // m
const RAIL_ROOM = 20; // m
const MOST_UNEVEN = 4; // m

const normal = new Vector3();

/** A dry, even place with room around it, somewhere in a disc; it is reserved from then on. */
export function findFreeSpot(
  { terrain, places, random }: FreeSpotContext,
  centreX: number,
  centreZ: number,
  radius: number,
  clearance: number,
  maxSlope = 0.16,
): Vector3 | undefined {
  for (let attempt = 0; attempt < TRIES; attempt++) {
    const angle = random.range(0, 2 * Math.PI);
    const away = Math.sqrt(random.next()) * radius;
    const x = centreX + Math.cos(angle) * away;
    const z = centreZ + Math.sin(angle) * away;
    const y = terrain.terrainHeight(x, z);
    if (Math.abs(x) > terrain.half - EDGE || Math.abs(z) > terrain.halfZ - EDGE || y < LOWEST || y > HIGHEST) continue;
    if (1 - terrain.terrainNormal(x, z, normal).y > maxSlope || unevenness(terrain, x, z, clearance) > MOST_UNEVEN) {
      continue;
    }
    if (terrain.railDistance(x, z) < RAIL_ROOM || !places.isFreeSpot(x, z, clearance)) continue;
    places.reserve({ x, z, r: clearance });
    return new Vector3(x, y, z);
  }
  return undefined;
}

function unevenness(terrain: FreeSpotContext['terrain'], x: number, z: number, clearance: number): number {
  const reach = 0.65 * clearance;
  const corners = [-reach, reach].flatMap((dx) => [-reach, reach].map((dz) => terrain.terrainHeight(x + dx, z + dz)));
  return Math.max(...corners) - Math.min(...corners);
}
