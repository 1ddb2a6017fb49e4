import { clamp } from '../../../../math/scalars';
import type { PageHost } from '../../../contracts/page-host';
import { bearingTo, isFiniteNumber, type MissionObjective } from '../mission-objective';
import type { MissionAttempt } from '../world-missions';

const PANEL = 'world-mission';

const vital = (id: string, name: string, caption: string): string => `
  <div id="${id}" role="progressbar" aria-label="${name}" aria-valuemin="0">
    <span>${caption} <b id="${id}-value"></b><small id="${id}-loss"></small></span>
    <i><b id="${id}-bar"></b></i>
  </div>`;

const markup = `
  <span id="world-mission-world"></span><output id="world-mission-step"></output>
  <b id="world-mission-title"></b>
  <p id="world-mission-hint"></p>
  <p id="world-mission-target" class="world-mission-target"></p>
  <div id="world-mission-vitals" class="world-mission-vitals" hidden>
    ${vital('world-mission-own-dna', 'Своя ДНК', 'СВОЯ ДНК')}
    ${vital('world-mission-enemy-dna', 'Чужая ДНК', 'ЧУЖАЯ ДНК')}
  </div>
  <i class="world-mission-meter meter"><b id="world-mission-meter"></b></i>`;

export function appendMissionPanel(page: PageHost): void {
  const panel = page.append('aside', PANEL, 'orders');
  if (panel) {
    panel.className = 'panel order guide';
    panel.setAttribute('aria-label', 'Текущее задание');
    panel.innerHTML = markup;
  }
  page.show(PANEL, false);
}

/** What is drawn of an attempt. */
export type ShownAttempt = Pick<MissionAttempt, 'objective' | 'status' | 'dnaLoss'>;

/** Without an attempt the panel goes. */
export function drawMissionPanel(page: PageHost, attempt: ShownAttempt | undefined): void {
  page.show(PANEL, attempt !== undefined);
  // The HUD hides its own operation panel behind this one.
  page.bodyClass('world-mission-active', attempt !== undefined);
  if (!attempt) return;
  const { objective, status } = attempt;
  const { scenario, stage, index, steps, title, hint } = objective;
  page.attribute(PANEL, 'data-scenario', scenario);
  page.attribute(PANEL, 'data-stage', stage);
  page.attribute(PANEL, 'data-status', status);
  page.text('world-mission-world', scenario === 'cave-light' ? 'ПОКА СВЕТИТ' : 'ЧУЖОЙ СПАСАТЕЛЬ');
  page.text('world-mission-step', `${Math.min(steps, index + 1)}/${steps}`);
  page.text('world-mission-title', title);
  page.text('world-mission-hint', hint);
  page.text('world-mission-target', targetLine(objective, status));
  page.style('world-mission-meter', 'width', `${(progressOf(objective, status) * 100).toFixed(1)}%`);
  page.show('world-mission-vitals', scenario === 'cell-stranger');
  if (scenario === 'cell-stranger') drawVitals(page, attempt);
}

/** The target's name, the way to it, and how much higher or lower it lies. */
function targetLine({ target, position }: MissionObjective, status: MissionAttempt['status']): string {
  if (!target) return status === 'complete' ? 'ПУТЬ ПРОЙДЕН' : '';
  const { distance, direction } = bearingTo(position, target.position);
  const parts = [target.label, direction?.compass ?? ''];
  if (isFiniteNumber(distance)) parts.push(`${Math.round(distance)} м`);
  const rise = direction?.verticalDelta ?? 0;
  if (Math.abs(rise) > 5) parts.push(`${rise > 0 ? '↑' : '↓'}${Math.round(Math.abs(rise))} м`);
  return parts.filter((part) => part !== '').join(' · ');
}

function progressOf(
  { stage, scenario, progress, index, steps }: MissionObjective,
  status: MissionAttempt['status'],
): number {
  if (status === 'complete') return 1;
  if (scenario === 'cave-light' && stage === 'repair') {
    return 0.8 + 0.2 * Math.min(1, Number(progress.repairTime ?? 0) / 2);
  }
  return index / steps;
}

function drawVitals(page: PageHost, { objective, dnaLoss }: ShownAttempt): void {
  const { ownDna, ownDnaMax, enemyDna, enemyDnaMax, captured } = objective.progress;
  const isInDanger = isFiniteNumber(ownDna) && ownDna <= 0.35 * Number(ownDnaMax);
  page.attribute(PANEL, 'data-dna-danger', String(isInDanger));
  page.attribute(PANEL, 'data-captured', String(captured === true));
  drawVital(page, 'world-mission-own-dna', ownDna, Number(ownDnaMax));
  drawVital(page, 'world-mission-enemy-dna', enemyDna, Number(enemyDnaMax));
  page.text('world-mission-own-dna-loss', dnaLoss > 0 ? `−${Math.round(dnaLoss)}` : '');
}

function drawVital(page: PageHost, id: `world-mission-${'own' | 'enemy'}-dna`, value: unknown, max: number): void {
  const share = isFiniteNumber(value) ? clamp((value / max) * 100, 0, 100) : undefined;
  page.style(`${id}-bar`, 'width', `${(share ?? 0).toFixed(1)}%`);
  page.text(`${id}-value`, share === undefined ? '—' : `${Math.ceil(share)}%`);
  page.attribute(id, 'aria-valuemax', String(max));
  page.attribute(id, 'aria-valuenow', isFiniteNumber(value) ? String(value) : undefined);
}
