import { onWindowEvent } from '../catalogues/window-events';
import type { KorvantGame } from '../engine/contracts/korvant-game';
import { pageElement } from './page-element';

const steps = { 'power-down': -0.05, 'power-up': 0.05, 'touch-power-down': -0.05, 'touch-power-up': 0.05 } as const;

/** The shot's charge: buttons on every device, and a slider on phones. */
export function bindPowerControls(game: KorvantGame): void {
  const slider = pageElement('touch-power');
  const buttons = (Object.keys(steps) as (keyof typeof steps)[]).map((id) => ({
    button: pageElement(id),
    step: steps[id],
  }));

  const refresh = (): void => {
    const power = game.power();
    slider.value = String(Math.round(power * 100));
    pageElement('touch-power-value').textContent = `${Math.round(power * 100)}%`;
    for (const { button, step } of buttons) button.disabled = step < 0 ? power <= 0.25 : power >= 1;
  };

  for (const { button, step } of buttons) {
    button.addEventListener('click', () => {
      if (!game.state().paused) game.power(game.power() + step);
    });
  }
  slider.addEventListener('input', () => game.power(Number(slider.value) / 100));
  onWindowEvent(window, 'korvant:power', refresh);
  onWindowEvent(window, 'korvant:resume', refresh);
  refresh();
}
