import type { GameState, KorvantGame } from '../engine/contracts/korvant-game';
import { pageElement, setText } from './page-element';
import { updateCrawlButtons, updateLaserButton } from './quick-commands';

const REFRESH_MS = 200;

const percent = (fraction: number): number => Math.round(fraction * 100);

/** Keeps the HUD's buttons and short status texts current for the page's life. */
export function startStatusRefresh(game: KorvantGame): void {
  setInterval(() => {
    const state = game.state();
    updateTrackTools(state);
    updateCrawlButtons(state.crawl);
    updateLaserButton(state);
    // Upright means less than about 57° of lean.
    pageElement('recover').hidden = state.paused || state.ended || state.physics.up > 0.55;
    updateWinch(state);
    setText(pageElement('soil-status'), soilText(state.soil));
  }, REFRESH_MS);
}

function updateTrackTools({ tracks, replay }: GameState): void {
  // The state names the sides as seen from the front; the player sits behind the tank.
  const status = `ТРАКИ Л ${percent(tracks.right)}% / П ${percent(tracks.left)}%`;
  setText(pageElement('track-status'), tracks.damaged ? status : '');
  const repair = pageElement('track-repair');
  repair.hidden = !tracks.damaged;
  setText(repair, tracks.progress > 0 ? `СОБИРАЕМ ${percent(tracks.progress)}%` : 'СОБРАТЬ ТРАКИ · 5,5 с');
  pageElement('replay-open').hidden = !replay.available;
  pageElement('replay-result').disabled = !replay.available;
}

function updateWinch({ soil, winchCooldown }: GameState): void {
  const winch = pageElement('winch');
  winch.hidden = soil.stalled < 1.2 && soil.mud < 1;
  winch.disabled = winchCooldown > 0;
  setText(winch, winchCooldown > 0 ? `ТЯНЕМ ${winchCooldown.toFixed(0)}` : 'ЛЕБЁДКА');
}

export function soilText({ name, depth, water, flood, mud }: GameState['soil']): string {
  if (depth > 0.15) return `${name} · ${water.toFixed(0)} с${flood ? ' · ЗАТОПЛЕНИЕ' : ''}`;
  return mud > 1 ? 'ГРЯЗЬ НА ТРАКАХ' : '';
}
