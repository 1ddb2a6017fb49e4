import type { PageHost } from '../contracts/page-host';
import type { AirliftButtons, AirliftCommands } from '../contracts/world-context';

const PANEL = 'airlift-controls';
const HEADING = 'airlift-heading';
const HINT = 'airlift-hint';
const KEYS_HINT = 'WASD — полёт · ПРОБЕЛ/Q — высота · E — посадка. Орудие работает.';
const TOUCH_HINT = 'Левый джойстик — полёт · свайп — орудие · кнопки — высота и посадка.';

const markup = `
  <strong id="${HEADING}"></strong>
  <small id="${HINT}"></small>
  <button type="button" data-action="manual">ПИЛОТИРОВАТЬ</button>
  <button type="button" data-action="up">ВЫШЕ ↑</button>
  <button type="button" data-action="down">НИЖЕ ↓</button>
  <button type="button" data-action="land">ПОСАДИТЬ ТАНК</button>`;

/** The bar of buttons that every flight under the helicopter shares. */
export class AirliftPanel implements AirliftButtons {
  private pilot?: AirliftCommands;

  constructor(private readonly page: PageHost) {}

  open(pilot: AirliftCommands, isTouch: boolean): void {
    const { page } = this;
    if (!this.pilot) this.build();
    this.pilot = pilot;
    page.text(HEADING, 'НА ВНЕШНЕЙ ПОДВЕСКЕ');
    page.text(HINT, isTouch ? TOUCH_HINT : KEYS_HINT);
    page.show(PANEL, true);
    page.bodyClass('airlift-active', true);
  }

  heading(text: string): void {
    this.page.text(HEADING, text);
  }

  close(): void {
    this.page.show(PANEL, false);
    this.page.bodyClass('airlift-active', false);
  }

  private build(): void {
    const panel = this.page.element(PANEL) ?? this.page.append('aside', PANEL);
    if (!panel) return;
    this.page.attribute(PANEL, 'aria-label', 'Вертолёт');
    panel.innerHTML = markup;
    const button = (action: string) => panel.querySelector<HTMLButtonElement>(`[data-action="${action}"]`);
    button('manual')?.addEventListener('click', () => this.awakePilot()?.switchPilot());
    button('land')?.addEventListener('click', () => this.awakePilot()?.land());
    this.holdToFly(button('up'), 1);
    this.holdToFly(button('down'), -1);
  }

  private holdToFly(button: HTMLButtonElement | null, direction: number): void {
    button?.addEventListener('pointerdown', (event) => {
      event.preventDefault();
      button.setPointerCapture(event.pointerId);
      this.awakePilot()?.changeHeight(direction);
    });
    for (const end of ['pointerup', 'pointercancel']) {
      button?.addEventListener(end, () => this.pilot?.changeHeight(0));
    }
  }

  /** Nobody takes orders while the game is paused. */
  private awakePilot(): AirliftCommands | undefined {
    return this.pilot?.isPaused() ? undefined : this.pilot;
  }
}
