import { angleDifference, flatLength } from '../../../../math/scalars';
import type { Point3 } from '../../../../math/vectors';
import type { PageHost } from '../../../contracts/page-host';
import type { PlayerRecord } from '../../../contracts/player-record';
import type { EventCard, SetPieces } from '../../../contracts/set-pieces';
import type { WorldPlaces } from '../../../flat-world/sites/world-places';

/** The contract that the player has chosen. */
interface ChosenContract {
  title: string;
  done: boolean;
  entity: { pos: Point3 };
}

interface EventPanelParts {
  page: PageHost;
  player: PlayerRecord;
  arcade: Pick<SetPieces, 'hud'>;
  places: WorldPlaces;
  /** In contracts mode only. */
  contract(): ChosenContract | undefined;
  /** Nothing is left to do at a site. */
  isDealtWith(siteId: string): boolean;
}

interface ShownCard extends Omit<EventCard, 'tone'> {
  tone: EventCard['tone'] | 'place';
}

/** Tells of one thing worth driving to: a running event, the chosen contract or a place of the map. */
export class EventPanel {
  constructor(private readonly parts: EventPanelParts) {}

  update(): void {
    const { page } = this.parts;
    const card = this.chooseCard();
    page.show('arcade-panel', card !== undefined);
    if (!card) return;
    page.text('event-title', card.title);
    page.text('event-hint', card.hint + this.pointTo(card.position));
    page.attribute('arcade-panel', 'data-tone', card.tone);
    page.show('boss-bars', card.hp !== undefined);
    if (card.hp === undefined) return;
    page.style('boss-hp', 'width', `${Math.max(0, 100 * card.hp)}%`);
    page.style('launcher-hp', 'width', `${Math.max(0, 100 * (card.launcher ?? 0))}%`);
  }

  private chooseCard(): ShownCard | undefined {
    const { arcade, places, contract, isDealtWith } = this.parts;
    const event = arcade.hud() ?? undefined;
    if (event && event.tone !== 'normal') return event;
    const chosen = contract();
    if (chosen) {
      const hint = chosen.done ? 'Контракт выполнен. Выбери следующую цель.' : 'Бюро сноса: рабочие части и опоры.';
      return { title: chosen.title, hint, position: chosen.entity.pos, tone: 'place' };
    }
    const site = places.focusedSiteId && places.site(places.focusedSiteId);
    return site && !isDealtWith(site.id) ? { title: site.name, hint: site.hint, position: site, tone: 'place' } : event;
  }

  /** Turns the arrow and returns the distance as the hint's last words. */
  private pointTo(position: Point3 | undefined): string {
    const { page, player } = this.parts;
    const dx = (position?.x ?? 0) - player.pos.x;
    const dz = (position?.z ?? 0) - player.pos.z;
    // Yaw grows to the left of whoever looks along it, the page turns things to the right.
    const turn = position ? angleDifference(player.yaw + player.ty, Math.atan2(dx, dz)) : 0;
    page.style('event-direction', 'transform', `rotate(${turn.toFixed(3)}rad)`);
    return position ? ` · ${Math.round(flatLength(dx, dz))} м` : '';
  }
}
