import { addButton, addPanel, addText } from '../../../planet-trajectory';
import type { PanelTexts } from './panel-texts';
import type { PlanetElementId, PlanetPage } from './planet-page';
import { blankButtons, type PanelButtons } from './receptor-texts';

export type PanelButton = keyof PanelButtons;

const PANEL = 'cell-planet-panel';
const BUTTONS: readonly (readonly [PanelButton, PlanetElementId])[] = [
  ['sight', 'cell-planet-sight'],
  ['atlas', 'planet-atlas-toggle'],
  ['activity', 'planet-activity-action'],
  ['suppress', 'cell-planet-suppress'],
  ['repair', 'cell-planet-repair'],
  ['harvest', 'cell-planet-harvest'],
  ['camera', 'cell-planet-camera'],
];

/** The planet's own panel, in the column of orders. */
export class PlanetPanel {
  constructor(
    private readonly page: PlanetPage,
    pressed: (button: PanelButton) => void,
  ) {
    addPanel(page, 'aside', PANEL, 'Клетка-планета', 'orders');
    addText(page, 'strong', `${PANEL}-heading`, PANEL, 'КЛЕТКА-ПЛАНЕТА');
    for (const line of ['terrain', 'orbit', 'encounter'] as const) addText(page, 'span', `${PANEL}-${line}`, PANEL);
    page.className(`${PANEL}-encounter`, 'planet-encounter', true);
    addText(page, 'small', `${PANEL}-hint`, PANEL);
    addText(page, 'output', `${PANEL}-charge`, PANEL);
    page.append('div', `${PANEL}-buttons`, PANEL);
    const captions = blankButtons();
    for (const [button, id] of BUTTONS)
      addButton(page, id, `${PANEL}-buttons`, captions[button].caption, () => pressed(button));
    for (const action of ['suppress', 'repair', 'harvest'] as const) {
      page.attribute(`cell-planet-${action}`, 'data-planet-action', action);
    }
  }

  show(shown: boolean): void {
    this.page.show(PANEL, shown);
  }

  /** The charge is 0.25 to 1: the panel that tells it elsewhere is hidden here. */
  write(texts: PanelTexts, charge: number): void {
    const { page } = this;
    page.text(`${PANEL}-charge`, `ЗАРЯД ${Math.round(100 * charge)}%`);
    for (const line of ['heading', 'terrain', 'orbit', 'encounter', 'hint'] as const)
      page.text(`${PANEL}-${line}`, texts[line]);
    page.show(`${PANEL}-orbit`, !texts.showsEncounter);
    page.show(`${PANEL}-encounter`, texts.showsEncounter);
    page.attribute(`${PANEL}-encounter`, 'data-danger', texts.danger);
    page.attribute(PANEL, 'data-receptor', String(texts.atReceptor));
    page.attribute(PANEL, 'data-film-danger', String(texts.filmDanger));
    for (const [button, id] of BUTTONS) {
      const { caption, shown, disabled, title } = texts.buttons[button];
      page.text(id, caption);
      page.show(id, shown);
      page.attribute(id, 'disabled', disabled ? '' : undefined);
      page.attribute(id, 'title', title);
    }
  }
}
