import type { PageHost } from '../contracts/page-host';

/** Either the menu covers the game, or the HUD is on. */
export function showMenu(page: PageHost, shown: boolean): void {
  page.className('ov', 'hide', !shown);
  page.className('hud', 'on', !shown);
}
