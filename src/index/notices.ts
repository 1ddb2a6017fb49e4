import { onWindowEvent } from '../catalogues/window-events';
import { pageElement } from './page-element';

const TOAST_MS = 2800;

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
  pageElement('error').hidden = false;
}

export function bindErrorScreen(): void {
  pageElement('reload').addEventListener('click', () => location.reload());
  window.addEventListener('error', (event) => {
    // Once the engine runs, its journal records failures and the game goes on.
    if (window.__ready) return;
    showError(
      `Не удалось запустить графику. Проверь поддержку WebGL и перезапусти приложение. ${event.error?.message ?? event.message}`,
    );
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
