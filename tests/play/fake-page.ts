import type { PageHost } from '../../src/engine/contracts/page-host';
import { SilentPage } from './silent-page';

/** Answers every call and every question with itself. */
const pen: object = new Proxy(() => pen, { get: () => pen, set: () => true });

/** A page that remembers what it was told to show. Of its elements it has only the map in the corner. */
export class FakePage extends SilentPage implements PageHost {
  /** Draws the map in the corner, while a test looks at it. */
  mapPen: object | undefined;
  readonly texts = new Map<string, string>();
  readonly shown = new Map<string, boolean>();
  readonly styles = new Map<string, string>();
  readonly attributes = new Map<string, string | undefined>();
  readonly classes = new Set<string>();
  /** Without its own a world's panels lie about the page as plain text. */
  readonly styleSheets = new Set<string>();
  /** What was put on the page while a style sheet was still on its way: it jumps before the player's eyes. */
  readonly unstyled = new Set<string>();
  private sheetsUnderWay = 0;
  private readonly actions = new Map<string, (() => void)[]>();
  private readonly lists = new Map<string, EventTarget & { value: string }>();
  private readonly minimap = {
    getContext: () =>
      new Proxy<object>(pen, {
        get: (_, name) => Reflect.get(this.mapPen ?? pen, name),
        set: (_, name, value) => Reflect.set(this.mapPen ?? pen, name, value),
      }),
  };

  override async addStyles(id?: string): Promise<void> {
    if (id) this.styleSheets.add(id);
    this.sheetsUnderWay++;
    await Promise.resolve();
    this.sheetsUnderWay--;
  }

  override element<T extends HTMLElement>(id?: string): T | undefined {
    return id === 'mini' ? (this.minimap as unknown as T) : undefined;
  }

  text(id: string, text: string): void {
    this.texts.set(id, text);
  }

  show(id: string, shown: boolean): void {
    this.shown.set(id, shown);
  }

  style(id: string, property: string, value: string): void {
    this.styles.set(`${id} ${property}`, value);
  }

  attribute(id: string, name: string, value: string | undefined): void {
    this.attributes.set(`${id} ${name}`, value);
  }

  className(id: string, name: string, on: boolean): void {
    this.mark(`${id} ${name}`, on);
  }

  bodyClass(name: string, on: boolean): void {
    this.mark(name, on);
  }

  /** What is new is empty, whatever stood there before. */
  append<T extends HTMLElement>(tag: string, id: string): T | undefined {
    this.texts.delete(id);
    if (this.sheetsUnderWay > 0) this.unstyled.add(id);
    if (tag !== 'select') return undefined;
    const list = Object.assign(new EventTarget(), { value: '', blur() {} });
    this.lists.set(id, list);
    return list as unknown as T;
  }

  onPress(id: string, action: () => void): void {
    this.actions.set(id, [...(this.actions.get(id) ?? []), action]);
  }

  /** Every button that does something. */
  get buttons(): string[] {
    return [...this.actions.keys()];
  }

  /** What a player does. */
  press(id: string): void {
    for (const action of this.actions.get(id) ?? []) action();
  }

  /** What he does with a list. */
  choose(id: string, value: string): void {
    const list = this.lists.get(id);
    if (!list) throw new Error(`No such list: ${id}`);
    list.value = value;
    list.dispatchEvent(new Event('change'));
  }

  /** What a list shows. */
  chosen(id: string): string | undefined {
    return this.lists.get(id)?.value;
  }

  private mark(name: string, on: boolean): void {
    if (on) this.classes.add(name);
    else this.classes.delete(name);
  }
}
