import type { ActivitySite } from '../frontier/activity-site';
import { isDamaged, RECEPTOR } from '../frontier/receptor-actions';
import type { HudWorld } from './hud-world';
import { outcomeText, preferredAction } from './receptor-texts';

/** ATP first; the repair when there is none to take. */
function usualAction({ metabolism, player }: HudWorld, { cleared, reserve }: ActivitySite): string {
  const canHarvest = cleared && reserve > 0 && metabolism.energy < metabolism.capacity;
  return !canHarvest && isDamaged(player) ? 'repair' : 'harvest';
}

/** Without an action it chooses the most useful one by itself. */
export function interact(world: HudWorld, action?: string) {
  const { activities, metabolism } = world;
  if (action === 'activity') return activities.interact('harvest');
  const nearest = activities.nearest();
  const isAtSite = nearest !== null && nearest.distance <= RECEPTOR.reach;
  if (isAtSite && (!action || action === 'repair'))
    return activities.interact(action || usualAction(world, nearest.site));
  const outcome = metabolism.interact(action ?? preferredAction(metabolism.nearby()));
  return { ...outcome, message: outcomeText(outcome) };
}
