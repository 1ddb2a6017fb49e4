import type { PageHost } from '../../../engine/contracts/page-host';

const STYLE = 'apocalypse-style';
const PANEL = 'apocalypse-panel';
const TITLE = 'apocalypse-title';
const HINT = 'apocalypse-hint';
const BAR = 'apocalypse-bar';
const FILL = 'apocalypse-fill';
const BODY_CLASS = 'apocalypse-active';

type PanelPage = PageHost<typeof STYLE | typeof PANEL | typeof TITLE | typeof HINT | typeof BAR | typeof FILL>;

export function loadPanelStyles(page: PanelPage): Promise<void> {
  return page.addStyles(STYLE, () => import('./apocalypse-panel.css?inline'));
}

/** What the mountain is doing, and how much is left of the boss. It stands in the column of orders, under the cards. */
export class ApocalypsePanel {
  private shownShare = Number.NaN;

  constructor(private readonly page: PanelPage) {
    if (!page.element(PANEL)) {
      page.append('aside', PANEL, 'orders');
      page.attribute(PANEL, 'aria-label', 'Апокалипсис');
      page.append('strong', TITLE, PANEL);
      page.append('small', HINT, PANEL);
      page.append('div', BAR, PANEL);
      page.append('i', FILL, BAR);
    }
    page.className(PANEL, 'panel', true);
    page.show(PANEL, true);
    page.bodyClass(BODY_CLASS, true);
    this.write('ГОРА ПРОСНУЛАСЬ', '', 1, 'quake');
  }

  showQuake(): void {
    this.write('ЗЕМЛЕТРЯСЕНИЕ / РАДИОТЕЛЕСКОП', 'Опоры трещат. Вершина превращается в вулкан.', 1, 'quake');
  }

  showFight({ hp, hpMax, exposed }: { hp: number; hpMax: number; exposed: boolean }): void {
    const hint = exposed
      ? 'КРИК · СЕРДЦЕ ОТКРЫТО · ПЕПЕЛ РАЗОГНАН'
      : 'Уходи от огненных плевков. Жди крика — бей в грудь.';
    this.write('САТАНА / ВЕРХНИЙ МИР', hint, hp / hpMax, exposed ? 'exposed' : 'fight');
  }

  showVictory(): void {
    const hint = 'Сатана побеждён. Завод внизу и разрушения на поверхности сохранены.';
    this.write('КОРВАНТ ПЕРЕЖИЛ КОНЕЦ СВЕТА', hint, 0, 'victory');
  }

  /** The page keeps its elements, so another apocalypse would take these over. */
  remove(): void {
    this.page.show(PANEL, false);
    this.page.bodyClass(BODY_CLASS, false);
  }

  private write(title: string, hint: string, share: number, tone: 'quake' | 'fight' | 'exposed' | 'victory'): void {
    const { page } = this;
    page.text(TITLE, title);
    page.text(HINT, hint);
    page.attribute(PANEL, 'data-tone', tone);
    if (share !== this.shownShare) page.style(FILL, 'width', `${100 * share}%`);
    this.shownShare = share;
  }
}
