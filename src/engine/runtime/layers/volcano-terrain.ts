import type { PointXZ } from '../../../math/vectors';
import type { FlatTerrain, GridRange } from '../../contracts/flat-terrain';

/** How a volcano changes the ground round its site. */
export interface VolcanoPlan {
  site: PointXZ;
  /** m */
  radius: number;
  outlets: readonly { readonly length: number }[];
  height(x: number, z: number, current: number): number;
  /** Its share of a place, 0..1. */
  mask(x: number, z: number): number;
}

export interface SculptedGround {
  /** Grid points that moved. */
  changed: number;
  /** First and last column, first and last row. */
  bounds: GridRange;
  /** Height of the ground at the site now. */
  center: number;
}

export interface VolcanoGround {
  terrain: FlatTerrain;
  /** Paints what the volcano has buried. */
  faces: { lavaMask?: VolcanoPlan['mask'] };
  microdetails?: { changed(x: number, z: number, radius: number): void };
  view: { aimDirty: boolean };
}

/** Around crater and lava streams, m. */
const MARGIN = 20;
const MOVED = 0.001; // m

/** Raises a volcano out of the flat map. Craters count from the new ground on. */
export function sculptVolcano(
  { terrain, faces, microdetails, view }: VolcanoGround,
  plan: VolcanoPlan,
): SculptedGround {
  const { x, z } = plan.site;
  const reach = Math.max(plan.radius, ...plan.outlets.map((outlet) => outlet.length)) + MARGIN;
  faces.lavaMask = (px, pz) => plan.mask(px, pz);
  let changed = 0;
  const bounds = terrain.reshape(x, z, reach, (px, pz, current) => {
    const height = plan.height(px, pz, current);
    if (Math.abs(height - current) > MOVED) changed++;
    return height;
  });
  terrain.refresh(...bounds);
  terrain.unsettle(x, z, reach);
  microdetails?.changed(x, z, reach);
  view.aimDirty = true;
  return { changed, bounds, center: terrain.terrainHeight(x, z) };
}
