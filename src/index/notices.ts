import { onWindowEvent } from '../catalogues/window-events';
import { pageElement } from './page-element';

const TOAST_MS = 2800;

export const NO_GRAPHICS = 'Не удалось запустить графику. Проверь поддержку WebGL и перезапусти приложение.';
export const NO_FILES = 'Проверь подключение к сети и перезапусти приложение.';

/** Answers the function that shows a toast; a second toast replaces the first and gets its full time. */
export function createToast(): (text: string) => void {
  const toast = pageElement('toast');
  let timer: ReturnType<typeof setTimeout> | undefined;
  return (text) => {
    toast.textContent = text;
    toast.classList.add('show');
    clearTimeout(timer);
    timer = setTimeout(() => toast.classList.remove('show'), TOAST_MS);
  };
}

/** Covers everything until the player reloads. */
export function showError(text: string): void {
  // An open modal dialog would lie above the error screen and keep its button out of reach.
  for (const dialog of document.querySelectorAll('dialog[open]')) (dialog as HTMLDialogElement).close();
  pageElement('error-message').textContent = text;
  const screen = pageElement('error');
  screen.hidden = false;
  for (const part of document.body.children) part.toggleAttribute('inert', part !== screen);
  pageElement('reload').focus();
}

/** Its button is bound in the markup, where it works without this script too. */
export function bindErrorScreen(): void {
  // The game listens on the window, which `inert` does not silence. Enter still presses the focused button.
  const keepFromGame = (event: Event): void => {
    if (!pageElement('error').hidden) event.stopImmediatePropagation();
  };
  window.addEventListener('keydown', keepFromGame, { capture: true });
  window.addEventListener('error', (event) => {
    // Once the engine runs, its journal records failures and the game goes on.
    if (window.__ready) return;
    showError(`${NO_GRAPHICS} ${event.error?.message ?? event.message}`);
  });
  onWindowEvent(window, 'korvant:error', showError);
}

/** Offers the small map on a device that can't keep up, until the player has said no. */
export function bindDeviceNotice(openClassicMap: () => void): void {
  const notice = pageElement('device-notice');
  let dismissed = false;
  onWindowEvent(window, 'korvant:device-slow', () => {
    notice.hidden = dismissed;
  });
  pageElement('device-dismiss').addEventListener('click', () => {
    dismissed = true;
    notice.hidden = true;
  });
  pageElement('device-classic').addEventListener('click', openClassicMap);
}
