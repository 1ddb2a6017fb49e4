import type { KorvantGame } from '../engine/contracts/korvant-game';
import type { TextStore } from '../store/safe-storage';
import type { KorvantConfig } from '../store/start-selection';

/** What the page's panels share. */
export interface PageShell {
  readonly config: KorvantConfig;
  readonly store: TextStore;
  /** Absent until the engine has loaded. */
  getGame(): KorvantGame | undefined;
  /** Shows a toast. */
  notify(text: string): void;
  /** The address of this page. */
  address(): URL;
  navigate(address: URL): void;
}
