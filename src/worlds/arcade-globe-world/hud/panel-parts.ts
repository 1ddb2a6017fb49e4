import type { PanelIds } from '../../../engine/contracts/page-elements';
import type { PageHost } from '../../../engine/contracts/page-host';

export type GlobeElementId =
  | 'arcade-globe-style'
  | PanelIds<'arcade-globe-panel', 'title' | 'place' | 'mission' | 'buttons' | 'view' | 'atlas' | 'exit' | 'replay'>
  | PanelIds<'arcade-globe-atlas-panel', 'title' | 'region' | 'buttons' | 'in' | 'out' | 'exit'>
  | PanelIds<'arcade-globe-activities', 'title' | 'list' | 'operations' | 'readout' | 'select' | 'count'>
  | `arcade-globe-region-${number}`
  | `arcade-globe-contract-${number}`
  | `arcade-globe-operation-${string}`;

export type GlobePage = PageHost<GlobeElementId>;

/** A hidden panel of the HUD. One that a failed entry has left behind goes. */
export function addPanel<T extends HTMLElement>(page: GlobePage, tag: string, id: GlobeElementId): T | undefined {
  page.element(id)?.remove();
  const panel = page.append<T>(tag, id, 'hud');
  page.className(id, 'panel', true);
  page.show(id, false);
  return panel;
}

export function addText(page: GlobePage, tag: string, id: GlobeElementId, parent: GlobeElementId, text = ''): void {
  page.append(tag, id, parent);
  page.text(id, text);
}

export function addButton(
  page: GlobePage,
  id: GlobeElementId,
  parent: GlobeElementId,
  caption: string,
  action: () => void,
): void {
  addText(page, 'button', id, parent, caption);
  page.attribute(id, 'type', 'button');
  page.onPress(id, action);
}

export function addSelect(
  page: GlobePage,
  id: GlobeElementId,
  parent: GlobeElementId,
  label: string,
  chosen: (value: string) => void,
): HTMLSelectElement | undefined {
  const select = page.append<HTMLSelectElement>('select', id, parent);
  page.attribute(id, 'aria-label', label);
  select?.addEventListener('change', () => {
    chosen(select.value);
    // While it has the focus, the driving keys would leaf through it.
    select.blur();
  });
  return select;
}

export function addOption(
  page: GlobePage,
  id: GlobeElementId,
  parent: GlobeElementId,
  value: string,
  text: string,
): void {
  addText(page, 'option', id, parent, text);
  page.attribute(id, 'value', value);
}
