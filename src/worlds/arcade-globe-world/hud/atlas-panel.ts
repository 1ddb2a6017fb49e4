import type { AtlasMode, PlanetAtlasCamera } from '../../planet-trajectory';
import { addButton, addOption, addPanel, addSelect, addText } from '../../planet-trajectory';
import type { GlobePage } from './globe-page';

const PANEL = 'arcade-globe-atlas-panel';

/** Chooses a place from orbit. Places that are added later can be flown to, but are not listed. */
export class AtlasPanel {
  private readonly select: HTMLSelectElement | undefined;

  constructor(
    private readonly page: GlobePage,
    private readonly atlas: Pick<PlanetAtlasCamera, 'targetId' | 'regions'>,
    regions: readonly { readonly id: string; readonly name: string }[],
    mode: Pick<AtlasMode, 'action'>,
  ) {
    addPanel(page, 'aside', PANEL, 'Вид с орбиты');
    addText(page, 'strong', `${PANEL}-title`, PANEL, 'БОЛЬШОЙ КОРВАНТ · С ОРБИТЫ');
    this.select = addSelect(page, `${PANEL}-region`, PANEL, 'Район', (id) =>
      id ? mode.action('focus', id) : mode.action('preset', 'route'),
    );
    for (const [index, { id, name }] of [{ id: '', name: 'Весь глобус' }, ...regions].entries()) {
      addOption(page, `arcade-globe-region-${index}`, `${PANEL}-region`, id, name);
    }
    addOption(page, `${PANEL}-unlisted`, `${PANEL}-region`, '', '');
    page.show(`${PANEL}-unlisted`, false);
    page.append('div', `${PANEL}-buttons`, PANEL);
    addButton(page, `${PANEL}-in`, `${PANEL}-buttons`, '+ ближе', () => mode.action('zoom', -1));
    addButton(page, `${PANEL}-out`, `${PANEL}-buttons`, '− дальше', () => mode.action('zoom', 1));
    addButton(page, `${PANEL}-exit`, `${PANEL}-buttons`, 'К танку · M', () => mode.action('exit'));
  }

  show(open: boolean): void {
    this.page.bodyClass('arcade-globe-atlas', open);
    this.page.show(PANEL, open);
  }

  refresh(): void {
    const { page, atlas, select } = this;
    const id = atlas.targetId ?? '';
    // The selector takes the first option with that value: this last one only names a place that is not listed.
    page.attribute(`${PANEL}-unlisted`, 'value', id);
    page.text(`${PANEL}-unlisted`, atlas.regions().find((region) => region.id === id)?.name ?? '');
    if (select) select.value = id;
  }

  /** On the screen; nothing where there is no page. */
  rectangle(): DOMRect | undefined {
    return this.page.element(PANEL)?.getBoundingClientRect();
  }

  remove(): void {
    this.page.element(PANEL)?.remove();
  }
}
