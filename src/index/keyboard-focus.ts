import { onWindowEvent } from '../catalogues/window-events';
import { pageElement } from './page-element';

/** Keeps the keys where they are wanted: in the menu with the start button, in the battle with the tank. */
export function bindKeyboardFocus(): void {
  const start = pageElement('startBtn');
  const offerStart = (): void => start.focus({ preventScroll: true });
  if (document.activeElement === document.body) offerStart();
  onWindowEvent(window, 'korvant:pause', offerStart);
  onWindowEvent(window, 'korvant:end', offerStart);
  onWindowEvent(window, 'korvant:resume', () => start.blur());

  // A brake that was held when the battle stopped is no answer to the menu.
  let wasPressedHere = false;
  start.addEventListener('keydown', (event) => {
    if (!event.repeat) wasPressedHere = true;
    else if (!wasPressedHere) event.preventDefault();
  });
  start.addEventListener('keyup', (event) => {
    if (!wasPressedHere) event.preventDefault();
    wasPressedHere = false;
  });

  start.addEventListener('blur', () => {
    wasPressedHere = false;
  });

  // A button or list that kept the focus would take the next keys from the tank.
  const hud = pageElement('hud');
  hud.addEventListener('click', ({ target }) => (target as Element).closest('button')?.blur());
  hud.addEventListener('change', ({ target }) => (target as HTMLElement).blur());
  // Tab would lead out of the page, and the game would pause.
  window.addEventListener('keydown', (event) => {
    if (event.code === 'Tab' && hud.classList.contains('on')) event.preventDefault();
  });
}
