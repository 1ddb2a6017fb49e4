import { type PlatformInfo, platformInfo } from '../store/platform-info';
import { closeOnBackdrop } from './dialogs';
import { pageElement } from './page-element';

/** The browser's offer to install the page as an app; not in the standard, so the platform's types lack it. */
interface InstallPromptEvent extends Event {
  prompt(): Promise<unknown>;
  readonly userChoice: Promise<unknown>;
}

const APP_DISPLAY_MODES = ['(display-mode: standalone)', '(display-mode: fullscreen)'];

export const currentPlatform = (): PlatformInfo => platformInfo(navigator, (query) => matchMedia(query));

/** Offers to install the game as an app: by the browser's own prompt, or by instructions where there is none. */
export class InstallButton {
  private readonly button = pageElement('install');
  private readonly dialog = pageElement('install-dialog');
  private offer: InstallPromptEvent | undefined;
  private wasInstalled = false;

  get installed(): boolean {
    return this.wasInstalled;
  }

  constructor(
    private readonly notify: (text: string) => void,
    private readonly showDialog: (dialog: HTMLDialogElement) => void,
  ) {
    window.addEventListener('beforeinstallprompt', (event) => {
      event.preventDefault();
      this.offer = event as InstallPromptEvent;
      this.refresh();
    });
    window.addEventListener('appinstalled', () => {
      this.wasInstalled = true;
      this.offer = undefined;
      this.refresh();
    });
    for (const mode of APP_DISPLAY_MODES) matchMedia(mode).addEventListener('change', () => this.refresh());
    this.button.addEventListener('click', () => void this.press());
    for (const button of this.dialog.querySelectorAll('button')) {
      button.addEventListener('click', () => this.dialog.close());
    }
    closeOnBackdrop(this.dialog);
    this.refresh();
  }

  private refresh(): void {
    const { apple, standalone } = currentPlatform();
    const isApp = this.wasInstalled || standalone;
    document.body.classList.toggle('pwa-standalone', isApp);
    this.button.hidden = isApp || (!apple && !this.offer);
    this.button.setAttribute('aria-label', apple ? 'Как установить игру на iPhone или iPad' : 'Установить игру');
    if (isApp) this.dialog.close();
  }

  private async press(): Promise<void> {
    if (currentPlatform().apple) {
      this.showDialog(this.dialog);
      return;
    }
    const { offer } = this;
    if (!offer) return;
    // The browser lets a prompt be shown only once.
    this.offer = undefined;
    this.refresh();
    try {
      await offer.prompt();
      await offer.userChoice;
    } catch {
      this.notify('Установку можно повторить из меню браузера.');
    }
  }
}
