import type { NuclearLaser } from '../../../../engine/library';
import type { PlanetPage } from './planet-page';

const BUTTON = 'cell-planet-laser';
const CAPTION = 'ЛАЗЕР · L';

/** Charges the laser while a pointer holds it. */
export class LaserButton {
  held = false;

  constructor(
    private readonly page: PlanetPage,
    events: EventTarget,
    mayCharge: () => boolean,
  ) {
    const button = page.append('button', BUTTON, 'hud');
    page.attribute(BUTTON, 'type', 'button');
    page.attribute(BUTTON, 'aria-label', 'Ядерный лазер: удерживай для заряда');
    page.attribute(BUTTON, 'title', 'Удерживай L или кнопку: заряд 3,2 с, красный импульс');
    page.text(BUTTON, CAPTION);
    this.show(false);
    button?.addEventListener('pointerdown', (event) => {
      if (!mayCharge()) return;
      event.preventDefault();
      event.stopPropagation();
      this.held = true;
      button.setPointerCapture(event.pointerId);
    });
    for (const type of ['pointerup', 'pointercancel', 'lostpointercapture'])
      button?.addEventListener(type, this.release);
    events.addEventListener('korvant:reset-input', this.release);
  }

  readonly release = (): void => {
    this.held = false;
  };

  show(shown: boolean): void {
    this.page.show(BUTTON, shown);
  }

  write({
    phase,
    charge,
    chargeTime,
    cooldown,
  }: Pick<NuclearLaser, 'phase' | 'charge' | 'chargeTime' | 'cooldown'>): void {
    const { page } = this;
    const percent = Math.min(100, (100 * charge) / chargeTime);
    const isCharging = phase === 'charging';
    const atRest = cooldown > 0 ? `ЛАЗЕР ${cooldown.toFixed(1)} с` : CAPTION;
    page.attribute(BUTTON, 'data-phase', phase);
    page.attribute(BUTTON, 'aria-pressed', String(isCharging));
    page.style(BUTTON, '--laser-charge', `${Math.round(percent)}%`);
    page.text(BUTTON, isCharging ? `ЗАРЯД ${Math.ceil(percent)}%` : atRest);
  }
}
