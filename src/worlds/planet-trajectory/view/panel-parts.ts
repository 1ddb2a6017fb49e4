import type { PageId } from '../../../engine/contracts/page-elements';
import type { PageHost } from '../../../engine/contracts/page-host';

/** A hidden panel of the HUD. One that a failed entry has left behind goes. */
export function addPanel<Id extends string>(
  page: PageHost<Id>,
  tag: string,
  id: NoInfer<Id>,
  name: string,
  parent: PageId = 'hud',
): void {
  page.element(id)?.remove();
  page.append(tag, id, parent);
  page.attribute(id, 'aria-label', name);
  page.className(id, 'panel', true);
  page.show(id, false);
}

export function addText<Id extends string>(
  page: PageHost<Id>,
  tag: string,
  id: NoInfer<Id>,
  parent: NoInfer<Id>,
  text = '',
): void {
  page.append(tag, id, parent);
  page.text(id, text);
}

export function addButton<Id extends string>(
  page: PageHost<Id>,
  id: NoInfer<Id>,
  parent: NoInfer<Id>,
  caption: string,
  action: () => void,
): void {
  addText(page, 'button', id, parent, caption);
  page.attribute(id, 'type', 'button');
  page.onPress(id, action);
}

export function addSelect<Id extends string>(
  page: PageHost<Id>,
  id: NoInfer<Id>,
  parent: NoInfer<Id>,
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

export function addOption<Id extends string>(
  page: PageHost<Id>,
  id: NoInfer<Id>,
  parent: NoInfer<Id>,
  value: string,
  text: string,
): void {
  addText(page, 'option', id, parent, text);
  page.attribute(id, 'value', value);
}
