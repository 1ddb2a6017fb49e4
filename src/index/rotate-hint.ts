import { onWindowEvent } from '../catalogues/window-events';
import { pageElement } from './page-element';

const SHOWN_MS = 5000;

/** Tells a player with an upright phone, once, that lying down is more comfortable. */
export function bindRotateHint(touchMode: boolean): void {
  const hint = pageElement('rotate-hint');
  let wasShown = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const hide = (): void => {
    clearTimeout(timer);
    hint.hidden = true;
  };
  onWindowEvent(window, 'korvant:resume', () => {
    if (wasShown || !touchMode || !matchMedia('(orientation:portrait)').matches) return;
    if (document.body.classList.contains('planet-operation')) return;
    wasShown = true;
    hint.hidden = false;
    timer = setTimeout(hide, SHOWN_MS);
  });
  onWindowEvent(window, 'korvant:pause', hide);
  onWindowEvent(window, 'korvant:end', hide);
  window.addEventListener('pagehide', hide);
  window.addEventListener(
    'pointerdown',
    (event) => {
      if (event.isTrusted && event.pointerType !== 'mouse') hide();
    },
    { capture: true },
  );
}
