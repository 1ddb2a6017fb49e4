import { pushBounded } from '../../math/lists';

export interface WorldEvent {
  type: string;
  [detail: string]: unknown;
}

/** The latest things that happened in a world, for inspection; each is stamped with the world's clock. */
export class EventRing {
  readonly events: (WorldEvent & { time: number })[] = [];

  constructor(
    private readonly time: { readonly clock: number },
    private readonly limit: number,
  ) {}

  readonly add = (event: WorldEvent): void => {
    pushBounded(this.events, { ...event, time: this.time.clock }, this.limit);
  };

  state(): (WorldEvent & { time: number })[] {
    return this.events.map((event) => ({ ...event }));
  }
}
