import type { ApocalypseContext, ApocalypsePlaces } from '../../engine/contracts/worlds/apocalypse';
import { preloadUnderworldActors } from '../creature-assets';
import { loadPanelStyles } from './hud/apocalypse-panel';
import { SurfaceApocalypse } from './surface-apocalypse';

export { SurfaceApocalypse };

export async function loadApocalypse(ctx: ApocalypseContext, places: ApocalypsePlaces): Promise<SurfaceApocalypse> {
  const { loadModel, page } = ctx.supplies;
  await Promise.all([preloadUnderworldActors(loadModel), loadPanelStyles(page)]);
  return new SurfaceApocalypse(ctx, places);
}
