/** Which events the tissue feels, how strongly, and where. */

import { Vector3 } from 'three';
import type { OrganellePlan } from '../organelles/cell-planet-organelles';
import type { ShotTarget } from '../shot-target';
import type { WorldEvent } from '../world-event';

type Placed = Pick<ShotTarget, 'id' | 'pos'>;

export interface StimulusWorld {
  readonly enemies?: { readonly entities: readonly Placed[] };
  readonly hazards?: { readonly entities: readonly Placed[] };
  readonly organelles?: { readonly targets: readonly ShotTarget[] };
  readonly metabolism?: { readonly receptors: readonly { readonly id: string; readonly position: Vector3 }[] };
  readonly organellePlan?: readonly OrganellePlan[];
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

export function locate(event: WorldEvent, world: StimulusWorld): Readonly<Vector3> | undefined {
  for (const place of [event.position, event.point, event.target]) {
    if (place instanceof Vector3) return place;
    if (Array.isArray(place) && place.length === 3 && place.every(Number.isFinite)) return new Vector3(...place);
  }
  for (const id of [event.id, event.targetId, event.source]) {
    const entity = withId(world.enemies?.entities, id) ?? withId(world.hazards?.entities, id);
    const place = entity?.pos ?? withId(world.organelles?.targets, id)?.aimPoint();
    if (place) return place;
  }
  const receptor = withId(world.metabolism?.receptors, event.receptorId);
  return receptor?.position ?? withId(world.organellePlan, event.organelleId)?.center;
}

function withId<T extends { readonly id: string }>(things: readonly T[] | undefined, id: unknown): T | undefined {
  return things?.find((thing) => thing.id === id);
}
