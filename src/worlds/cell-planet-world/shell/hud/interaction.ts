import type { CellPlanet } from '../cell-planet';
import { preferredAction } from './receptor-texts';

/** Key E chooses the action by itself; the panel's buttons name theirs. */
export function interact({ ctx, metabolism, hud }: CellPlanet, action?: string) {
  const result = metabolism.interact(action ?? preferredAction(metabolism.nearby()));
  ctx.message(result.message);
  hud.updateHud();
  return result;
}
