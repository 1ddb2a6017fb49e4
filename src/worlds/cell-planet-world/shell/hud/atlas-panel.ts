import {
  ATLAS_PRESETS,
  addButton,
  addOption,
  addPanel,
  addSelect,
  addText,
  type PlanetAtlasCamera,
} from '../../../planet-trajectory';
import type { PlanetElementId, PlanetPage } from './planet-page';

interface AtlasPanelParts {
  page: PlanetPage;
  atlas: Pick<PlanetAtlasCamera, 'regions' | 'targetId' | 'preset' | 'auto'>;
  /** m */
  radius: number;
  /** The activity site of a region. */
  siteOf(regionId: string): { readonly kind: string; readonly cleared: boolean } | undefined;
  /** The one that the player is led to. */
  trackedPlace(): string | null;
  release(): void;
  act(action: string, value?: unknown): void;
}

const PANEL = 'planet-atlas-panel';
const LIST = 'planet-atlas-region';

/** Chooses a side of the planet, or a region, from orbit. */
export class AtlasPanel {
  private readonly select: HTMLSelectElement | undefined;

  constructor(private readonly parts: AtlasPanelParts) {
    const { page, atlas, radius, release, act } = parts;
    addPanel(page, 'aside', PANEL, 'Вид с орбиты');
    addText(page, 'strong', `${PANEL}-title`, PANEL, 'КЛЕТКА · ВИД ИЗ КОСМОСА');
    addText(
      page,
      'small',
      `${PANEL}-size`,
      PANEL,
      `Диаметр ${2 * radius} м · леса, хребет, озёра и сухой круговой маршрут`,
    );
    const presets = this.addRow('presets');
    for (const [id, { name }] of Object.entries(ATLAS_PRESETS)) {
      this.addControl(`planet-atlas-preset-${id}`, presets, name, ['preset', id], () => act('preset', id));
    }
    addText(page, 'label', `${PANEL}-label`, PANEL, 'Приблизить район');
    this.select = addSelect(page, LIST, `${PANEL}-label`, 'Приблизить район', (id) => {
      if (id) act('focus', id);
      else {
        release();
        act('preset', 'route');
      }
    });
    addOption(page, `${LIST}-all`, LIST, '', 'Вся клетка');
    for (const { id, name } of atlas.regions()) addOption(page, `${LIST}-${id}`, LIST, id, name);
    const actions = this.addRow('actions');
    this.addControl('planet-atlas-in', actions, '+ ближе', ['zoom', 'in'], () => act('zoom', -1));
    this.addControl('planet-atlas-out', actions, '− дальше', ['zoom', 'out'], () => act('zoom', 1));
    this.addControl('planet-atlas-auto', actions, 'Вращать', ['auto', ''], () => act('auto'));
    addText(page, 'small', `${PANEL}-hint`, PANEL, 'Мышь/палец — обзор. Район задаёт цель.');
    this.addControl('planet-atlas-exit', PANEL, 'К танку · M', ['exit', ''], () => act('exit'));
  }

  show(open: boolean): void {
    this.parts.page.bodyClass('cell-planet-atlas', open);
    this.parts.page.show(PANEL, open);
  }

  refresh(): void {
    const { page, atlas, siteOf, trackedPlace } = this.parts;
    for (const { id, name } of atlas.regions()) {
      const site = siteOf(id);
      const note = site && (site.cleared ? '✓' : site.kind === 'defend' ? 'ДНК' : 'патруль');
      page.text(`${LIST}-${id}`, note ? `${name} · ${note}` : name);
    }
    if (this.select) this.select.value = atlas.targetId ?? trackedPlace() ?? '';
    for (const id of Object.keys(ATLAS_PRESETS)) {
      page.attribute(`planet-atlas-preset-${id}`, 'aria-pressed', String(id === atlas.preset));
    }
    page.attribute('planet-atlas-auto', 'aria-pressed', String(atlas.auto));
  }

  /** On the screen; nothing where there is no page. */
  rectangle(): DOMRect | undefined {
    return this.parts.page.element(PANEL)?.getBoundingClientRect();
  }

  private addRow(name: 'presets' | 'actions'): PlanetElementId {
    const id = `${PANEL}-${name}` as const;
    this.parts.page.append('div', id, PANEL);
    this.parts.page.className(id, `atlas-${name}`, true);
    return id;
  }

  private addControl(
    id: PlanetElementId,
    parent: PlanetElementId,
    caption: string,
    [mark, value]: [string, string],
    action: () => void,
  ): void {
    addButton(this.parts.page, id, parent, caption, action);
    this.parts.page.attribute(id, `data-atlas-${mark}`, value);
  }
}
