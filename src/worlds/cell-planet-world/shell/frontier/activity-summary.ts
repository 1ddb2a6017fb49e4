/*
 * Turns a site's progress into what the player is told: a line of text for the goal, distances, a
 * direction and a place. It changes nothing and works everything out anew from the manager on each
 * call.
 */
import { toTriple } from '../../../../math/vectors';
import type { ActivityRemaining, ActivitySite } from './activity-site';
import type { FrontierActivities } from './frontier-activities';

export type ActivitySummary = ReturnType<typeof summarise>;

const WON = 'Участок отвоёван';

function goalOf({ cleared, reserve, kind, dna }: ActivitySite, { tanks, actors, infected }: ActivityRemaining): string {
  if (cleared) return reserve > 0 ? `Рецептор · ATP +${reserve}` : WON;
  // Rounded up, so 0.2 still reads 1% and 0% appears only when the DNA is gone.
  if (kind === 'defend') return `Защити ДНК ${Math.ceil(dna)}% · врагов ${tanks + actors}`;
  // Tanks come before the clot: an open site with both names both, and the clot alone once the
  // last tank is dead.
  if (tanks > 0) return `Уничтожь заражённый танк${kind === 'open' && infected ? ' · вскрой сгусток' : ''}`;
  return infected ? 'Разбей розовый сгусток' : WON;
}

/** What is left to do at a site, and where. */
export function summarise(activities: FrontierActivities, site: ActivitySite) {
  const { id, regionId, name, kind, active, cleared, dna, reserve } = site;
  const { pos } = activities.world.player;
  const remaining = activities.remaining(site);
  const raider = activities.raiders(site).find(({ alive }) => alive);
  // A living raider goes before the clot; once the site is cleared there is no foe, and the
  // direction leads to the receptor.
  const foe = cleared ? undefined : (raider ?? site.infection)?.pos;
  return {
    id,
    regionId,
    name,
    kind,
    active,
    cleared,
    distance: pos.distanceTo(site.region.position),
    harvestDistance: pos.distanceTo(site.position),
    goal: goalOf(site, remaining),
    warning: raider?.phase === 'aim',
    dna,
    reserve,
    remaining,
    direction: activities.directionTo(foe ?? site.position),
    position: toTriple(foe ?? activities.actors(site)[0]?.pos ?? site.position),
  };
}
