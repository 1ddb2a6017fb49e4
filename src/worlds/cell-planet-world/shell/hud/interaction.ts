import type { CellPlanet } from '../cell-planet';
import type { ActivitySite } from '../frontier/activity-site';
import { isDamaged, RECEPTOR } from '../frontier/receptor-actions';
import { outcomeText, preferredAction } from './receptor-texts';

/** ATP first; the repair when there is none to take. */
function usualAction({ metabolism, player }: CellPlanet, { cleared, reserve }: ActivitySite): string {
  const canHarvest = cleared && reserve > 0 && metabolism.energy < metabolism.capacity;
  return !canHarvest && isDamaged(player) ? 'repair' : 'harvest';
}

function perform(planet: CellPlanet, action?: string) {
  const { activities, metabolism } = planet;
  if (action === 'activity') return activities.interact('harvest');
  const nearest = activities.nearest();
  const isAtSite = nearest !== null && nearest.distance <= RECEPTOR.reach;
  if (isAtSite && (!action || action === 'repair'))
    return activities.interact(action || usualAction(planet, nearest.site));
  const outcome = metabolism.interact(action ?? preferredAction(metabolism.nearby()));
  return { ...outcome, message: outcomeText(outcome) };
}

/** Key E chooses the action by itself; the panel's buttons name theirs. */
export function interact(planet: CellPlanet, action?: string) {
  const result = perform(planet, action);
  planet.ctx.message(result.message);
  planet.hud.updateHud();
  return result;
}
