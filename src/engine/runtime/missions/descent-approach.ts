import { Vector3 } from 'three';
import { clamp, lerp, smoothRamp } from '../../../math/scalars';
import type { FlatTerrain, Placement, WorldSite } from '../../contracts/flat-terrain';
import type { StructureContext } from '../../contracts/structure-context';
import { DestructibleStructure } from '../../structures/model/destructible-structure';

const FUNNEL_RADIUS = 27;
const FUNNEL_DEPTH = 48;

/** Opens the sea bed under the gate. The generated ground stays on record, so that later craters know their depth. */
export function openGateFunnel(terrain: FlatTerrain, { x, z }: WorldSite): void {
  const range = terrain.reshape(
    x,
    z,
    FUNNEL_RADIUS,
    (pointX, pointZ, height) => {
      const distance = Math.hypot(pointX - x, pointZ - z);
      return distance < FUNNEL_RADIUS ? height - FUNNEL_DEPTH * smoothRamp(1 - distance / FUNNEL_RADIUS) : undefined;
    },
    false,
  );
  terrain.refresh(...range);
  terrain.unsettle(x, z, FUNNEL_RADIUS);
}

interface ApproachContext {
  readonly terrain: FlatTerrain;
  readonly places: Placement;
  structures(): StructureContext;
}

/** The way that the tank would take if nothing stood there, m. */
const PREFERRED = { x: -18, z: 65 };
const APPROACH = Math.hypot(PREFERRED.x, PREFERRED.z);
const RAMP_LEVEL = 6;
/** The ramp ends this far from the gate, and this far to its sides, m. */
const RAMP_END = 96;
const RAMP_SIDE = 34;

/** Lays a dry ramp before the iceberg, between two piers; returns where a tank stands on it and the piers themselves. */
export function buildDescentApproach(
  context: ApproachContext,
  site: WorldSite,
): { place: Vector3; piers: DestructibleStructure[] } {
  const way = findWay(context, site);
  const place = new Vector3(site.x + APPROACH * way.x, RAMP_LEVEL, site.z + APPROACH * way.z);
  raiseRamp(context.terrain, site, way);
  return { place, piers: [-1, 1].map((side) => buildPier(context, place, way, side)) };
}

interface Way {
  x: number;
  z: number;
}

/** The first direction that leads over free ground; the preferred one when none does. */
function findWay({ terrain, places }: ApproachContext, site: WorldSite): Way {
  const isFree = ({ x, z }: Way): boolean =>
    [45, APPROACH, 88].every((distance) => {
      const pointX = site.x + distance * x;
      const pointZ = site.z + distance * z;
      return (
        Math.abs(pointX) < terrain.half - 25 &&
        Math.abs(pointZ) < terrain.halfZ - 25 &&
        terrain.railDistance(pointX, pointZ) > 32 &&
        places.reservations.every((disc) => disc.spawn || Math.hypot(pointX - disc.x, pointZ - disc.z) >= disc.r + 12)
      );
    });
  const preferred = { x: PREFERRED.x / APPROACH, z: PREFERRED.z / APPROACH };
  const ways = [preferred];
  for (let step = 0; step < 32; step++) {
    const angle = (step * 2 * Math.PI) / 32;
    ways.push({ x: Math.sin(angle), z: Math.cos(angle) });
  }
  return ways.find(isFree) ?? preferred;
}

function raiseRamp(terrain: FlatTerrain, site: WorldSite, way: Way): void {
  const middle = RAMP_END / 2;
  const range = terrain.reshape(
    site.x + middle * way.x,
    site.z + middle * way.z,
    middle + RAMP_SIDE,
    (x, z, height) => {
      const along = (x - site.x) * way.x + (z - site.z) * way.z;
      const across = Math.abs((x - site.x) * way.z - (z - site.z) * way.x);
      const weight =
        smoothRamp((RAMP_SIDE - across) / 13) * smoothRamp((along - 8) / 10) * smoothRamp((RAMP_END - along) / 12);
      return weight > 0 ? lerp(height, RAMP_LEVEL * clamp((along - 20) / 45, 0, 1), weight) : undefined;
    },
  );
  terrain.refresh(...range);
}

/** Three bollards in a row along the ramp's side. */
function buildPier({ terrain, structures }: ApproachContext, place: Vector3, way: Way, side: number) {
  const x = place.x + 16 * side * way.z;
  const z = place.z - 16 * side * way.x;
  const yaw = Math.atan2(way.x, way.z);
  const name = 'СТАРЫЙ ЛЕДОВЫЙ ПРИЧАЛ';
  const pier = new DestructibleStructure(structures(), { x, y: place.y, z, yaw, kind: 'ice-pier', name, reward: 20 });
  for (const along of [-1, 5, 11]) {
    const ground = terrain.terrainHeight(x + along * way.x, z + along * way.z) - place.y;
    const post = pier.part(0x536870, [0.7, 2.4, 0.7], [0, ground + 1.2, along], { hp: 45, tag: 'bollard' });
    pier.part(0xd3a250, [0.9, 0.18, 0.9], [0, ground + 2.4, along], { hp: 20, tag: 'mark', supports: [post] });
  }
  return pier.batch();
}
