import { lerp, smoothRamp } from '../../../math/scalars';
import type { SculptedGround, VolcanoPlan } from '../../contracts/worlds/apocalypse';
import type { FlatGame } from '../start/flat-game';

/** Around crater and lava streams, m. */
const MARGIN = 20;
const MOVED = 0.001; // m
/** The ground keeps its height so near to the railway's middle, and takes up the volcano's over the next metres. */
const RAIL_DAM = { crest: 6, slope: 9 };

/** Raises a volcano out of the flat map. Craters count from the new ground on. */
export function sculptVolcano(
  { terrain, microdetails, view }: Pick<FlatGame, 'terrain' | 'microdetails' | 'view'>,
  plan: VolcanoPlan,
): SculptedGround {
  const { x, z } = plan.site;
  const reach = Math.max(plan.radius, ...plan.outlets.map((outlet) => outlet.length)) + MARGIN;
  terrain.faces.lavaMask = (px, pz) => plan.mask(px, pz);
  let changed = 0;
  const bounds = terrain.reshape(x, z, reach, (px, pz, current) => {
    // The lava cools into a dam against the track, which would otherwise hang over a ditch.
    const offTrack = smoothRamp((terrain.railDistance(px, pz) - RAIL_DAM.crest) / RAIL_DAM.slope);
    const height = lerp(current, plan.height(px, pz, current), offTrack);
    if (Math.abs(height - current) > MOVED) changed++;
    return height;
  });
  terrain.refresh(...bounds);
  terrain.unsettle(x, z, reach);
  microdetails.changed(x, z, reach);
  view.aimDirty = true;
  return { changed, bounds, center: terrain.terrainHeight(x, z) };
}
