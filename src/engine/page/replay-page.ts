import type { PageHost } from '../contracts/page-host';
import { showMenu } from './menu-view';

/** The replay's panel takes the place of menu and HUD. */
export function openReplayPanel(page: PageHost, title: string, isDeath: boolean): void {
  page.className('ov', 'hide', true);
  page.className('hud', 'on', false);
  page.bodyClass('replaying', true);
  page.text('replay-title', `ПОВТОР / ${isDeath ? 'ГИБЕЛЬ ТАНКА' : title}`);
  page.show('replay-panel', true);
}

export function closeReplayPanel(page: PageHost, toMenu: boolean): void {
  page.show('replay-panel', false);
  page.bodyClass('replaying', false);
  showMenu(page, toMenu);
}

/** 0..1; not while the player has the slider in hand. */
export function showReplayProgress(page: PageHost, progress: number): void {
  const slider = page.element<HTMLInputElement>('replay-seek');
  if (slider && slider.ownerDocument.activeElement !== slider) slider.value = String(Math.round(100 * progress));
}
