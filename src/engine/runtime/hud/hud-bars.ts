import type { PageHost } from '../../contracts/page-host';
import type { PlayerRecord } from '../../contracts/player-record';
import type { RunScore } from '../../contracts/run-state';

/** Hull points, not per cent: a heavy tank stays green longer. */
function hullColour(hp: number): string {
  if (hp > 55) return '#4be08a';
  return hp > 25 ? '#ffb03a' : '#ff4d4d';
}

const percent = (share: number): string => `${share * 100}%`;
/** For bars that grow with every frame: a new width would have the page laid out and painted anew. */
const stretch = (share: number): string => `scaleX(${share.toFixed(3)})`;

/** The red flash of a hit, and the pulse of a tank that is nearly lost; `now` is the page's clock in ms. */
function alarm(player: PlayerRecord, damageFlash: number, now: number): number {
  const pulse = player.alive && player.hp < 30 ? 0.1 + 0.05 * Math.sin(0.005 * now) : 0;
  return damageFlash * 0.85 + pulse;
}

/** The readouts that are the same in every world. */
export function updateHudBars(
  page: PageHost,
  player: PlayerRecord,
  { score, damageFlash }: Pick<RunScore, 'score' | 'damageFlash'>,
  now: number,
): void {
  page.style('hpbar', 'width', percent(player.hp / player.hpMax));
  page.style('hpbar', 'background', hullColour(player.hp));
  page.style('rlbar', 'transform', stretch(1 - player.reload / player.reloadMax));
  page.style('hebar', 'transform', stretch(1 - player.heavy / player.heavyMax));
  page.text('score', String(Math.round(score)));
  page.text('pw', `${Math.round(player.power * 100)}%`);
  page.style('pwbar', 'width', percent(player.power));
  page.text('ang', `${(player.elev * 57.3).toFixed(1)}°`);
  page.style('dmg', 'opacity', alarm(player, damageFlash, now).toFixed(3));
}
