/*
 * Shows the state of the mission in a status line and offers a button for leaving. The constructor
 * sets up both elements and hides them; open shows the line and refreshes it at once, update
 * derives everything anew from the shared progress, and close hides both again. A press goes to
 * the fold's extract, which makes its own checks before the player may leave.
 */
import type { PageHost } from '../../../engine/contracts/page-host';
import type { Fold } from '../fold';
import { type CellProgress, ENEMY_DNA } from '../progress';
import type { CellSite } from '../site';

const STYLE = 'cell-world-style';
const STATUS = 'cell-world-status';
const ACTION = 'cell-world-action';
const BODY_CLASS = 'cell-world';

type CellPage = PageHost<typeof STYLE | typeof STATUS | typeof ACTION>;

export function loadHudStyles(page: CellPage): Promise<void> {
  return page.addStyles(STYLE, () => import('./cell-hud.css?inline'));
}

/**
 * The order of the cases is their priority: a hold hides a loss, and a loss hides a win.
 * Percentages are rounded up, so 0.4 of 160 still reads 1% and 0% means that nothing is left.
 */
function statusText(progress: CellProgress): string {
  if (progress.captured) return 'ЗАХВАТ · ПОПАДИ В ЯДРО МАКРОФАГА';
  if (progress.ownDna <= 0) return 'СВОЯ ДНК ПОТЕРЯНА';
  if (progress.completed) return 'ДНК СОХРАНЕНА · E ДЛЯ ВОЗВРАТА';
  const breaches = progress.membrane.required - progress.membraneRemaining();
  const enemyPercent = Math.ceil((100 * progress.enemyDna) / ENEMY_DNA);
  return `СВОЯ ДНК ${Math.ceil(progress.ownDna)}% · ОБОЛОЧКА ${breaches}/2 · ЧУЖАЯ ДНК ${enemyPercent}%`;
}

/** The status line and the way-out button, and the counts for the game's own HUD. */
export class CellHud {
  private readonly page: CellPage;
  private readonly report = { remaining: 0, enemies: 0 };
  /**
   * The text last put on the page; an update with the same text leaves the element alone.
   */
  private written = '';

  constructor(
    private readonly site: Pick<CellSite, 'ctx' | 'progress'>,
    private readonly fold: Pick<Fold, 'offersExit' | 'extract'>,
  ) {
    const page: CellPage = site.ctx.supplies.page;
    this.page = page;
    // Elements that the page already has are used again, so another HUD adds no duplicates.
    if (!page.element(STATUS)) page.append('aside', STATUS);
    if (!page.element(ACTION)) page.append('button', ACTION)?.setAttribute('type', 'button');
    page.attribute(STATUS, 'aria-label', 'Клеточный мир');
    page.text(ACTION, 'В СКЛАДКУ · ВЕРНУТЬСЯ');
    page.onPress(ACTION, () => fold.extract());
    page.show(STATUS, false);
    page.show(ACTION, false);
  }

  open(): void {
    this.page.show(STATUS, true);
    this.page.bodyClass(BODY_CLASS, true);
    this.update();
  }

  close(): void {
    this.page.show(STATUS, false);
    this.page.show(ACTION, false);
    this.page.bodyClass(BODY_CLASS, false);
  }

  update(): void {
    const { page, report } = this;
    const { ctx, progress } = this.site;
    const text = statusText(progress);
    if (text !== this.written) page.text(STATUS, text);
    this.written = text;
    page.className(STATUS, 'danger', progress.captured || progress.ownDna <= 0);
    // After a win the button also shows while the tank is outside the fold; extract then refuses
    // the press.
    page.show(ACTION, this.fold.offersExit);
    // With two drillers, one segment and some enemy DNA left this is 2 + 1 + 1 = 4. Other
    // creatures count only in the enemies below.
    report.remaining = progress.virusesRemaining() + progress.membraneRemaining() + (progress.enemyDna > 0 ? 1 : 0);
    report.enemies = progress.enemiesRemaining();
    ctx.hud(report);
  }
}
