/** Which events the tissue feels, how strongly, and where. */

import { Vector3 } from 'three';
import type { BarePlanet } from '../bare-planet';
import type { CellPlanetEnemies } from '../encounters/cell-planet-enemies';
import type { CellPlanetHazards } from '../organelles/cell-planet-hazards';
import type { CellPlanetMetabolism } from '../organelles/cell-planet-metabolism';
import type { CellPlanetOrganelles } from '../organelles/cell-planet-organelles';
import type { WorldEvent } from '../world-event';

/** Whoever an event may name in place of a position. */
export interface FeelingPlanet extends BarePlanet {
  readonly enemies: CellPlanetEnemies;
  readonly hazards: CellPlanetHazards;
  readonly organelles: CellPlanetOrganelles;
  readonly metabolism: CellPlanetMetabolism;
}

export const FELT_EVENTS: ReadonlySet<string> = new Set([
  'contact',
  'hit',
  'injected',
  'dna-hit',
  'organelle-hit',
  'organelle-opened',
  'acid-armed',
  'acid-burst',
  'metabolism-suppress',
  'metabolism-repair',
  'metabolism-harvest',
  'metabolism-charged',
  'pump-burst',
  'pump-disabled',
  'traffic-ruptured',
  'traffic-cargo-impact',
  'devourer-captured',
  'devourer-breached',
  'devourer-escaped',
]);

const POWER = { least: 0.45, most: 0.95, perDamage: 1 / 180, usualDamage: 20 };

export function powerOf({ type, damage }: WorldEvent): number {
  if (type === 'acid-burst') return 1;
  return Math.min(POWER.most, POWER.least + POWER.perDamage * (Number(damage) || POWER.usualDamage));
}

/** The same for an event that is handed in twice. */
export function keyOf({ eventId, type, id, receptorId, time, damage, hp }: WorldEvent, now: number): string {
  return String(eventId ?? [type, id ?? receptorId, time ?? now, damage, hp].join(':'));
}

export function locate(event: WorldEvent, planet: FeelingPlanet): Readonly<Vector3> | undefined {
  for (const place of [event.position, event.point, event.target]) {
    if (place instanceof Vector3) return place;
    if (Array.isArray(place) && place.length === 3 && place.every(Number.isFinite)) return new Vector3(...place);
  }
  for (const id of [event.id, event.targetId, event.source]) {
    const entity = withId(planet.enemies.entities, id) ?? withId(planet.hazards.entities, id);
    const place = entity?.pos ?? withId(planet.organelles.targets, id)?.aimPoint();
    if (place) return place;
  }
  const receptor = withId(planet.metabolism.receptors, event.receptorId);
  return receptor?.position ?? withId(planet.organellePlan, event.organelleId)?.center;
}

function withId<T extends { readonly id: string }>(things: readonly T[], id: unknown): T | undefined {
  return things.find((thing) => thing.id === id);
}
