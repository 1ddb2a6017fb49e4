import type { PlayMode } from '../../../../catalogues/ids';
import type { WorldSite } from '../../../contracts/flat-terrain';
import type { PageHost } from '../../../contracts/page-host';
import type { Feed } from '../../../contracts/run-state';
import type { SetPieces } from '../../../contracts/set-pieces';
import type { Slots } from '../../../contracts/slots';
import type { WorldLayers } from '../../layers/world-layers';

interface MischiefContext {
  readonly page: PageHost;
  readonly mode: PlayMode;
  readonly layers: WorldLayers;
  readonly slots: Slots;
  readonly places: { readonly sites: readonly WorldSite[]; focusedSiteId?: string };
  readonly arcade: SetPieces;
  readonly feed: Feed;
  callBomber(): void;
}

const MENU = 'event-actions';
const TOGGLE = 'event-toggle';
const GATE = 'underworld';

/** Points the HUD at places and set pieces, and calls some of them up. */
export class MischiefMenu {
  private isOpen = false;

  constructor(private readonly ctx: MischiefContext) {
    const { page, mode } = ctx;
    page.show(TOGGLE, mode !== 'tasks');
    page.onPress(TOGGLE, () => this.toggle());
    const menu = page.element(MENU);
    if (menu && this.hasSite(GATE)) menu.prepend(placeButton(menu, GATE, 'АЙСБЕРГ / НИЖНИЙ МИР'));
    menu?.addEventListener('click', (event) => {
      const button = (event.target as Element).closest<HTMLButtonElement>('button[data-event]');
      if (button) this.act(button.dataset.event ?? '', button.textContent ?? '');
    });
    this.offer();
  }

  /** What a press on one of the buttons does; the label is the button's own text. */
  act(event: string, label: string): void {
    const { layers, slots, arcade, places } = this.ctx;
    if (slots.events) slots.events.action(event, label);
    else if (!layers.current) {
      places.focusedSiteId = this.hasSite(event) ? event : undefined;
      arcade.focus = event;
      if (event === 'airraid' && this.ctx.mode !== 'campaign') this.ctx.callBomber();
      if (event === 'submarine') this.callSubmarine();
    }
    this.open(false);
  }

  private callSubmarine(): void {
    const { mode, arcade, feed } = this.ctx;
    if (mode !== 'campaign') {
      if (!arcade.spawnSubmarine()) feed.message('АТОМОХОД УЖЕ НА ДЕЖУРСТВЕ');
    } else if (!arcade.sub) {
      feed.message('АТОМОХОД ПРИПЛЫВАЕТ НА 4-Й И 7-Й ВОЛНЕ');
    }
  }

  private toggle(): void {
    this.offer();
    this.open(!this.isOpen);
  }

  private open(on: boolean): void {
    this.isOpen = on;
    this.ctx.page.show(MENU, on);
    this.ctx.page.attribute(TOGGLE, 'aria-expanded', String(on));
  }

  /** Leaves out what the world does not have. */
  private offer(): void {
    const { page, slots } = this.ctx;
    const { events } = slots;
    for (const button of page.element(MENU)?.querySelectorAll<HTMLButtonElement>('button[data-event]') ?? []) {
      const event = button.dataset.event ?? '';
      button.hidden = events
        ? !events.actionAvailable(event)
        : button.dataset.place !== undefined && !this.hasSite(event);
    }
  }

  private hasSite(id: string): boolean {
    return this.ctx.places.sites.some((site) => site.id === id);
  }
}

function placeButton(menu: HTMLElement, event: string, label: string): HTMLButtonElement {
  const button = menu.ownerDocument.createElement('button');
  button.type = 'button';
  button.dataset.event = event;
  button.dataset.place = '';
  button.textContent = label;
  return button;
}
