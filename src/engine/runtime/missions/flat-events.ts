import type { PlayMode } from '../../../catalogues/ids';
import type { WorldSite } from '../../contracts/flat-terrain';
import type { Feed } from '../../contracts/run-state';
import type { SetPieces } from '../../contracts/set-pieces';
import type { EventMenu } from '../../contracts/slots';

interface FlatEventsContext {
  readonly mode: PlayMode;
  readonly places: { readonly sites: readonly WorldSite[]; focusedSiteId?: string };
  readonly arcade: SetPieces;
  readonly feed: Feed;
  callBomber(): void;
}

/** On every map; everything else is a place that a map may lack. */
const EVERYWHERE: ReadonlySet<string> = new Set(['train', 'rockfall', 'submarine', 'airraid']);

/** Points the HUD at the flat map's places and set pieces, and calls some of them up. */
export class FlatEvents implements EventMenu {
  constructor(private readonly ctx: FlatEventsContext) {}

  actionAvailable(event: string): boolean {
    return EVERYWHERE.has(event) || this.hasSite(event);
  }

  action(event: string): void {
    const { mode, places, arcade, callBomber } = this.ctx;
    places.focusedSiteId = this.hasSite(event) ? event : undefined;
    arcade.focus = event;
    if (event === 'airraid' && mode !== 'campaign') callBomber();
    if (event === 'submarine') this.callSubmarine();
  }

  private callSubmarine(): void {
    const { mode, arcade, feed } = this.ctx;
    if (mode !== 'campaign') {
      if (!arcade.spawnSubmarine()) feed.message('АТОМОХОД УЖЕ НА ДЕЖУРСТВЕ');
    } else if (!arcade.sub) {
      feed.message('АТОМОХОД ПРИПЛЫВАЕТ НА 4-Й И 7-Й ВОЛНЕ');
    }
  }

  private hasSite(id: string): boolean {
    return this.ctx.places.sites.some((site) => site.id === id);
  }
}
