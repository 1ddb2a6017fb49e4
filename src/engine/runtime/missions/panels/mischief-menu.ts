import type { PlayMode } from '../../../../catalogues/ids';
import type { PageHost } from '../../../contracts/page-host';
import type { EventMenu, Slots } from '../../../contracts/slots';
import type { WorldLayers } from '../../layers/world-layers';

interface MischiefContext {
  readonly page: PageHost;
  readonly mode: PlayMode;
  readonly layers: WorldLayers;
  readonly slots: Slots;
  readonly flat: EventMenu;
}

const MENU = 'event-actions';
const TOGGLE = 'event-toggle';
const GATE = 'underworld';

/** The HUD's menu of places and set pieces. */
export class MischiefMenu {
  private isOpen = false;

  constructor(private readonly ctx: MischiefContext) {
    const { page, mode } = ctx;
    page.show(TOGGLE, mode !== 'tasks');
    page.onPress(TOGGLE, () => this.toggle());
    const menu = page.element(MENU);
    if (menu && ctx.flat.actionAvailable(GATE)) menu.prepend(placeButton(menu, GATE, 'АЙСБЕРГ / НИЖНИЙ МИР'));
    menu?.addEventListener('click', (event) => {
      const button = (event.target as Element).closest<HTMLButtonElement>('button[data-event]');
      if (button) this.act(button.dataset.event ?? '', button.textContent ?? '');
    });
    this.offer();
  }

  /** What a press on one of the buttons does; the label is the button's own text. */
  act(event: string, label: string): void {
    this.events?.action(event, label);
    this.open(false);
  }

  /** A world without a menu of its own has nothing to call up, and the flat map's is out of reach. */
  private get events(): EventMenu | undefined {
    const { layers, slots, flat } = this.ctx;
    return slots.events ?? (layers.current ? undefined : flat);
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
    const { page, flat } = this.ctx;
    const events = this.events ?? flat;
    for (const button of page.element(MENU)?.querySelectorAll<HTMLButtonElement>('button[data-event]') ?? []) {
      button.hidden = !events.actionAvailable(button.dataset.event ?? '');
    }
  }
}

function placeButton(menu: HTMLElement, event: string, label: string): HTMLButtonElement {
  const button = menu.ownerDocument.createElement('button');
  button.type = 'button';
  button.dataset.event = event;
  button.textContent = label;
  return button;
}
