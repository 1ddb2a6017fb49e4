/** What panel and marker say of sites and raiders. */

import { Vector3 } from 'three';
import { leastOf } from '../../../../math/lists';
import type { DnaHub } from '../../surface/encounters/cell-planet-ecology';
import type { ActivityRemaining } from '../frontier/activity-site';
import { type ActivitySummary, summarise } from '../frontier/activity-summary';
import { needsRepair } from '../frontier/receptor-actions';
import type { MarkedPlace } from './activity-marker';
import type { HudWorld } from './hud-world';
import type { DevourerStatus, GoalReading, PanelReadings } from './panel-readings';

/** A raider's aim is told of within, m. */
const WARNING_REACH = 160;

type FrontierReadings = Pick<PanelReadings, 'site' | 'goal' | 'defence' | 'raiderFiresIn'>;

/** Where the player is led when no site calls him any more. */
function nextShore({ activities, ecology, player }: HudWorld): DnaHub | null {
  const infected = activities.isDone ? ecology.hubs.filter(({ cleared }) => !cleared) : [];
  return leastOf(infected, ({ position }) => position.distanceTo(player.pos)) ?? null;
}

export function readFrontier(world: HudWorld): FrontierReadings {
  const { activities, raiders, player } = world;
  const away = (place: Vector3): number => place.distanceTo(player.pos);
  const nearest = activities.nearest();
  const summary = activities.summary();
  const shore = nextShore(world);
  const attacked = activities.sites.find(
    (site) =>
      !site.cleared && site.dna > 0 && site.wave?.id !== undefined && activities.enemies.isInjected(site.wave.id),
  );
  const aiming = raiders.entities.find(
    ({ phase, pos, g }) => phase === 'aim' && g.visible && away(pos) < WARNING_REACH,
  );
  return {
    site: nearest && {
      name: nearest.site.name,
      distance: nearest.distance,
      cleared: nearest.site.cleared,
      reserve: nearest.site.reserve,
      needsRepair: needsRepair(nearest.site, player),
    },
    goal: shore
      ? {
          name: shore.name,
          arrow: activities.directionTo(shore.position),
          distance: away(shore.position),
          goal: 'Сбей вирусы',
        }
      : summary && goalReading(summary),
    defence: attacked ? { ...goalReading(summarise(activities, attacked)), dna: attacked.dna } : null,
    raiderFiresIn: aiming?.warningTime ?? null,
  };
}

function goalReading({ name, direction, distance, goal }: ActivitySummary): GoalReading {
  return { name, arrow: direction, distance, goal };
}

function labelOf({ tanks, infected, actors }: ActivityRemaining): string {
  if (tanks > 0) return '◆ ТАНК';
  if (infected) return '◆ СГУСТОК';
  return actors > 0 ? '◆ УГРОЗА ДНК' : '◇ ATP';
}

/** The devourer while it matters, else the site's next foe or its receptor. Nothing while the player does not drive. */
export function markedPlace(world: HudWorld, devourer: DevourerStatus | null): MarkedPlace | null {
  const { ctx, player, cameras, ecology, activities } = world;
  if (cameras.atlas.active || cameras.director.following || ctx.paused() || ecology.captured) return null;
  if (devourer) {
    const { position, grip, isExitOpen } = devourer;
    const label = grip !== 'holds' ? '◆ МАКРОФАГ' : isExitOpen ? '◇ ВЫХОД' : '◆ МЕМБРАНА';
    return { position, distance: position.distanceTo(player.pos), label };
  }
  const shore = nextShore(world);
  if (shore)
    return { position: shore.position, distance: shore.position.distanceTo(player.pos), label: '◆ УГРОЗА ДНК' };
  const summary = activities.summary();
  if (!summary) return null;
  const position = new Vector3(...summary.position);
  return { position, distance: position.distanceTo(player.pos), label: labelOf(summary.remaining) };
}
