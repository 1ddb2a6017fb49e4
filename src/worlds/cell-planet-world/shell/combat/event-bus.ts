import { pushBounded } from '../../../../math/lists';
import type { WorldEvent } from '../../surface/world-event';

interface WorldListener {
  event(event: WorldEvent): void;
}

const KEPT_EVENTS = 80;

/** All that happens on the planet comes by here. */
export class EventBus {
  /** The latest, stamped with the world's clock; listeners get the emitter's own time. */
  readonly events: WorldEvent[] = [];
  private readonly listeners: WorldListener[] = [];

  constructor(private readonly clock: { readonly time: number }) {}

  /** They hear of an event in this order. */
  listen(...listeners: WorldListener[]): void {
    this.listeners.push(...listeners);
  }

  send(sent: WorldEvent): void {
    const event = !sent.position && sent.contactPoint ? { ...sent, position: sent.contactPoint } : sent;
    this.note(event);
    for (const listener of this.listeners) listener.event(event);
  }

  /** For the ring only. */
  note(event: WorldEvent): void {
    pushBounded(this.events, { ...event, time: this.clock.time }, KEPT_EVENTS);
  }
}
