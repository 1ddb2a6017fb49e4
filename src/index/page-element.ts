import type { PageElementId, PageElements } from '../engine/contracts/page-elements';

/** The page's element of that id. The markup holds every one of them, so a missing one is a mistake in it. */
export function pageElement<Id extends PageElementId>(id: Id): PageElements[Id] {
  const element = document.getElementById(id);
  if (!element) throw new Error(`Page element is missing: ${id}`);
  return element as PageElements[Id];
}

/** Writes only a changed text: an equal write would still make the browser lay the line out again. */
export function setText(element: HTMLElement, text: string): void {
  if (element.textContent !== text) element.textContent = text;
}

export function markPressed(button: HTMLElement, pressed: boolean): void {
  button.classList.toggle('selected', pressed);
  button.setAttribute('aria-pressed', String(pressed));
}
