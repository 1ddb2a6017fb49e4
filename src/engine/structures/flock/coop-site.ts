import type { WorldProfile } from '../../../catalogues/maps';
import type { PointXZ } from '../../../math/vectors';
import type { MapSurvey, WorldSite } from '../../contracts/flat-terrain';

interface CoopMap extends Pick<MapSurvey, 'height' | 'normal' | 'free' | 'railDistance'> {
  profile: Readonly<Pick<WorldProfile, 'width' | 'depth'>>;
  /** Villages and houses: the coop stands near the first that has room. */
  anchors?: readonly PointXZ[];
  player: PointXZ;
}

type CoopSite = WorldSite & { yaw: number };

/** m */
const RINGS = [30, 42, 54];
const BEARINGS = 16;
const EDGE = 30;
const GRID_EDGE = 34;
const GRID = 10;
const FROM_PLAYER = 45;

/** Dry, gentle ground near where people live, the door towards them. Fails when the map has none at all. */
export function findCoopSite(map: CoopMap): CoopSite {
  for (const { x, z } of map.anchors ?? []) {
    for (const radius of RINGS) {
      for (let k = 0; k < BEARINGS; k++) {
        const bearing = (k * 2 * Math.PI) / BEARINGS;
        const place = { x: x + Math.sin(bearing) * radius, z: z + Math.cos(bearing) * radius };
        if (isSuitable(map, place)) return site(map, place, bearing + Math.PI);
      }
    }
  }
  const place = nearestToPlayer(map);
  if (!place) throw new Error('Нет сухого места для курятника');
  return site(map, place, 0);
}

function isSuitable({ profile, height, normal, free, railDistance }: CoopMap, { x, z }: PointXZ): boolean {
  if (Math.abs(x) >= profile.width / 2 - EDGE || Math.abs(z) >= profile.depth / 2 - EDGE) return false;
  const y = height(x, z);
  return y > 3 && y < 55 && normal(x, z).y > 0.91 && railDistance(x, z) > 25 && free(x, z, 6);
}

function nearestToPlayer(map: CoopMap): PointXZ | undefined {
  const { profile, player } = map;
  const halfWidth = profile.width / 2;
  const halfDepth = profile.depth / 2;
  let best: PointXZ | undefined;
  let least = Number.POSITIVE_INFINITY;
  for (let z = GRID_EDGE - halfDepth; z < halfDepth - GRID_EDGE; z += GRID) {
    for (let x = GRID_EDGE - halfWidth; x < halfWidth - GRID_EDGE; x += GRID) {
      const distance = Math.hypot(x - player.x, z - player.z);
      if (distance <= FROM_PLAYER || distance >= least || !isSuitable(map, { x, z })) continue;
      best = { x, z };
      least = distance;
    }
  }
  return best;
}

function site({ height }: CoopMap, { x, z }: PointXZ, yaw: number): CoopSite {
  return {
    id: 'coop',
    name: 'КУРЯТНИК / КУРИНЫЙ ПЕРЕВОРОТ',
    hint: 'Семь куриц и пёстрый петух ждут открытия.',
    x,
    z,
    y: height(x, z) + 0.04,
    r: 7,
    yaw,
  };
}
