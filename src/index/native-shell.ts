import type { KorvantGame } from '../engine/contracts/korvant-game';
import type { DialogStack } from './dialogs';
import { pageElement } from './page-element';

/** What the phone app's native shell may call. */
export interface KorvantApp {
  pause(): void;
  /** False lets the shell do its own back action. */
  back(): boolean;
}

declare global {
  interface Window {
    KorvantApp?: KorvantApp;
    /** Set by the phone app's native shell. */
    KorvantShell?: { isNativePlatform?(): boolean };
  }
}

/** The phone app serves the page's files itself, from an address of this host. */
const APP_ASSET_HOST = 'appassets.androidplatform.net';

export function isServedByApp(): boolean {
  return location.hostname === APP_ASSET_HOST;
}

export function showBuildMark(): void {
  if (isServedByApp() || window.KorvantShell?.isNativePlatform?.()) return;
  pageElement('build-mark').textContent = 'WEB · 25.10';
}

export function createKorvantApp(getGame: () => KorvantGame | undefined, dialogs: DialogStack): KorvantApp {
  return {
    pause: () => getGame()?.pause(),
    back() {
      const game = getGame();
      const state = game?.state();
      if (state?.replay.active) {
        game?.closeReplay();
        return true;
      }
      if (dialogs.closeLast()) return true;
      if (!state?.started || state.paused || state.ended) return false;
      game?.pause();
      return true;
    },
  };
}
