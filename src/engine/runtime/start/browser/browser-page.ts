import type { PageHost } from '../../../contracts/page-host';
import { ScreenRoom } from './screen-room';

/** ms */
const FIGURES_WAIT = 100;

/** A distance or time and its unit stay on one line. */
const withUnits = (text: string): string => text.replace(/(\d) ([мс])/g, '$1\u00a0$2');
const withoutFigures = (text: string): string => text.replace(/[\d.,]+/g, '');

/** The page's elements, looked up once and written only when something changed. */
export class BrowserPage implements PageHost {
  private readonly elements = new Map<string, HTMLElement>();
  /** What was written last: the browser hands styles back in a form of its own. */
  private readonly styles = new Map<string, string>();
  /** Texts of which only the figures have changed, until they are written together. */
  private readonly figures = new Map<HTMLElement, string>();
  private readonly room: ScreenRoom;

  constructor(private readonly document: Document) {
    this.room = new ScreenRoom(document);
  }

  element<T extends HTMLElement = HTMLElement>(id: string): T | undefined {
    let element = this.elements.get(id);
    if (!element?.isConnected) {
      element = this.document.getElementById(id) ?? undefined;
      if (element) this.elements.set(id, element);
    }
    return element as T | undefined;
  }

  /**
   * Every change has the page laid out and painted anew, which takes a tenth of a frame. Distances, speeds and clocks
   * run on all the time, each at its own pace: they wait for one another.
   */
  text(id: string, line: string): void {
    const element = this.element(id);
    if (!element) return;
    const text = withUnits(line);
    const shown = element.textContent ?? '';
    if (shown !== text && withoutFigures(shown) === withoutFigures(text)) {
      if (this.figures.size === 0) setTimeout(this.writeFigures, FIGURES_WAIT);
      this.figures.set(element, text);
      return;
    }
    this.figures.delete(element);
    if (shown !== text) writeText(element, text);
  }

  show(id: string, shown: boolean): void {
    const element = this.element(id);
    if (element && element.hidden === shown) element.hidden = !shown;
  }

  style(id: string, property: string, value: string): void {
    const key = `${id} ${property}`;
    if (this.styles.get(key) === value) return;
    const element = this.element(id);
    if (!element) return;
    this.styles.set(key, value);
    element.style.setProperty(property, value);
  }

  attribute(id: string, name: string, value: string | undefined): void {
    const element = this.element(id);
    if (!element || element.getAttribute(name) === (value ?? null)) return;
    if (value === undefined) element.removeAttribute(name);
    else element.setAttribute(name, value);
  }

  className(id: string, name: string, on: boolean): void {
    this.element(id)?.classList.toggle(name, on);
  }

  bodyClass(name: string, on: boolean): void {
    this.document.body.classList.toggle(name, on);
  }

  append<T extends HTMLElement = HTMLElement>(tag: string, id: string, parentId?: string): T | undefined {
    const parent = parentId === undefined ? this.document.body : this.element(parentId);
    const element = this.document.createElement(tag);
    element.id = id;
    parent?.append(element);
    return element as T;
  }

  async addStyles(id: string, load: () => Promise<{ default: string }>): Promise<void> {
    const sheet = await load();
    if (this.element(id)) return;
    this.document.head.append(Object.assign(this.document.createElement('style'), { id, textContent: sheet.default }));
  }

  clearPlace(id: string, wanted: { x: number; y: number }): { x: number; y: number } {
    return this.room.clearPlace(id, wanted);
  }

  dialogOpen(): boolean {
    return this.document.querySelector('dialog[open]') !== null;
  }

  onPress(id: string, action: () => void): void {
    this.element(id)?.addEventListener('click', action);
  }

  private readonly writeFigures = (): void => {
    for (const [element, text] of this.figures) writeText(element, text);
    this.figures.clear();
  };
}

/** A new text in the old node, unlike a new node, needs no new styles. */
function writeText(element: HTMLElement, text: string): void {
  const { firstChild, childNodes } = element;
  if (childNodes.length === 1 && firstChild instanceof Text) firstChild.data = text;
  else element.textContent = text;
}
