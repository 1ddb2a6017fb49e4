/** What panel and marker say of sites and raiders. */

import { Vector3 } from 'three';
import type { ActivityRemaining } from '../frontier/activity-site';
import { SITE_REACH } from '../frontier/frontier-activities';
import { needsRepair } from '../frontier/receptor-actions';
import type { MarkedPlace } from './activity-marker';
import type { HudWorld } from './hud-world';
import type { DevourerStatus, PanelReadings } from './panel-readings';

/** A raider's aim is told of within, m. */
const WARNING_REACH = 160;

export function readFrontier({
  activities,
  raiders,
  player,
}: HudWorld): Pick<PanelReadings, 'site' | 'goal' | 'defendedDna' | 'raiderFiresIn'> {
  const away = (place: Vector3): number => place.distanceTo(player.pos);
  const nearest = activities.nearest();
  const summary = activities.summary();
  const defended = activities.sites.find(
    ({ kind, active, region }) => kind === 'defend' && active && away(region.position) < SITE_REACH,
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
    goal: summary && { name: summary.name, arrow: summary.direction, distance: summary.distance, goal: summary.goal },
    defendedDna: defended?.dna ?? null,
    raiderFiresIn: aiming?.warningTime ?? null,
  };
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
    const { position, isTrapped, isExitOpen } = devourer;
    const label = !isTrapped ? '◆ МАКРОФАГ' : isExitOpen ? '◇ ВЫХОД' : '◆ МЕМБРАНА';
    return { position, distance: position.distanceTo(player.pos), label };
  }
  const summary = activities.summary();
  if (!summary) return null;
  const position = new Vector3(...summary.position);
  return { position, distance: position.distanceTo(player.pos), label: labelOf(summary.remaining) };
}
