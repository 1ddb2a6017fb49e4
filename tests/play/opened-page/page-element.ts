import { EventPath, playerEvent } from './event-path';
import { matches } from './selectors';

export class PageText {
  parentElement?: PageElement;

  constructor(public data: string) {}

  get textContent(): string {
    return this.data;
  }
}

type PageNode = PageElement | PageText;

interface Watcher {
  names: readonly string[];
  tell(): void;
}

/** The whole page, as its elements know it. */
export interface PageDocument extends EventPath {
  activeElement: PageElement;
  readonly body: PageElement;
  /** Who holds on to which finger. */
  readonly captors: Map<number, PageElement>;
  hidden: boolean;
  build(markup: string): PageNode[];
  querySelectorAll(selectors: string): PageElement[];
}

const dashed = (name: string): string => name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);

/** An element as far as the game uses it: markup, texts, classes and events. It has no look and no size. */
export class PageElement extends EventPath {
  static document?: PageDocument;
  childNodes: PageNode[] = [];
  parentElement?: PageElement;
  readonly classes = new Set<string>();
  readonly style = this.createStyle();
  readonly dataset: Record<string, string | undefined> = new Proxy(
    {},
    {
      get: (_, name) => this.getAttribute(`data-${dashed(String(name))}`) ?? undefined,
      set: (_, name, value) => {
        this.setAttribute(`data-${dashed(String(name))}`, value);
        return true;
      },
    },
  );
  readonly classList = {
    add: (name: string) => void this.classes.add(name),
    remove: (name: string) => void this.classes.delete(name),
    contains: (name: string) => this.classes.has(name),
    toggle: (name: string, on = !this.classes.has(name)) => (on ? this.classes.add(name) : this.classes.delete(name)),
  };
  checked = false;
  private readonly attributes = new Map<string, string>();
  private watchers: Watcher[] = [];
  private typed?: string;
  private picked?: PageElement | null;
  private focusedBefore?: PageElement;

  constructor(readonly localName: string) {
    super();
  }

  override get above(): EventPath | undefined {
    return this.parentElement ?? (this.localName === 'html' ? this.ownerDocument : undefined);
  }

  get ownerDocument(): PageDocument {
    return PageElement.document!;
  }

  get tagName(): string {
    return this.localName.toUpperCase();
  }

  get isConnected(): boolean {
    return this.closest('html') !== null;
  }

  // ---- markup

  getAttribute(name: string): string | null {
    return name === 'class' ? [...this.classes].join(' ') : (this.attributes.get(name) ?? null);
  }

  hasAttribute(name: string): boolean {
    return this.attributes.has(name);
  }

  setAttribute(name: string, value: string): void {
    if (name === 'class') this.className = value;
    else this.attributes.set(name, String(value));
    if (name === 'checked') this.checked = true;
    this.tellWatchers(name);
  }

  removeAttribute(name: string): void {
    if (this.attributes.delete(name)) this.tellWatchers(name);
  }

  toggleAttribute(name: string, on: boolean): void {
    if (on) this.setAttribute(name, '');
    else this.removeAttribute(name);
  }

  watch(watcher: Watcher): void {
    this.watchers.push(watcher);
  }

  get className(): string {
    return [...this.classes].join(' ');
  }

  set className(names: string) {
    this.classes.clear();
    for (const name of names.split(/\s+/)) if (name) this.classes.add(name);
  }

  get id(): string {
    return this.attributes.get('id') ?? '';
  }

  set id(id: string) {
    this.attributes.set('id', id);
  }

  get hidden(): boolean {
    return this.hasAttribute('hidden');
  }

  set hidden(on: boolean) {
    this.toggleAttribute('hidden', on);
  }

  get disabled(): boolean {
    return this.hasAttribute('disabled');
  }

  set disabled(on: boolean) {
    this.toggleAttribute('disabled', on);
  }

  get open(): boolean {
    return this.hasAttribute('open');
  }

  set open(on: boolean) {
    this.toggleAttribute('open', on);
  }

  /** Of a line in the page's head. */
  get content(): string {
    return this.attributes.get('content') ?? '';
  }

  set content(content: string) {
    this.setAttribute('content', content);
  }

  /** Neither mouse nor finger meets it. */
  get isOutOfReach(): boolean {
    return this.style.pointerEvents === 'none' || this.parentElement?.isOutOfReach === true;
  }

  set type(type: string) {
    this.setAttribute('type', type);
  }

  set title(title: string) {
    this.setAttribute('title', title);
  }

  is(state: string): boolean {
    return state === 'checked' ? this.checked || this.isChosen : this.disabled === (state === 'disabled');
  }

  // ---- the tree

  get children(): PageElement[] {
    return this.childNodes.filter((node) => node instanceof PageElement);
  }

  get childElementCount(): number {
    return this.children.length;
  }

  get firstChild(): PageNode | null {
    return this.childNodes[0] ?? null;
  }

  append(...nodes: (PageNode | string)[]): void {
    this.insert(this.childNodes.length, nodes);
  }

  prepend(...nodes: (PageNode | string)[]): void {
    this.insert(0, nodes);
  }

  replaceChildren(...nodes: (PageNode | string)[]): void {
    for (const node of this.childNodes) delete node.parentElement;
    this.childNodes = [];
    this.append(...nodes);
  }

  replaceWith(other: PageElement): void {
    const { parentElement } = this;
    const place = parentElement!.childNodes.indexOf(this);
    this.remove();
    parentElement!.insert(place, [other]);
  }

  remove(): void {
    const { parentElement } = this;
    if (parentElement) parentElement.childNodes = parentElement.childNodes.filter((node) => node !== this);
    delete this.parentElement;
  }

  private insert(place: number, nodes: (PageNode | string)[]): void {
    const added = nodes.map((node) => (typeof node === 'string' ? new PageText(node) : node));
    for (const node of added) {
      if (node instanceof PageElement) node.remove();
      node.parentElement = this;
    }
    this.childNodes.splice(place, 0, ...added);
  }

  get textContent(): string {
    return this.childNodes.map((node) => node.textContent).join('');
  }

  set textContent(text: string) {
    this.replaceChildren(...(text === '' ? [] : [text]));
  }

  set innerHTML(markup: string) {
    this.replaceChildren(...this.ownerDocument.build(markup));
  }

  /** All that lies in it, from the top. */
  get inside(): PageElement[] {
    return this.children.flatMap((child) => [child, ...child.inside]);
  }

  querySelectorAll(selectors: string): PageElement[] {
    return this.inside.filter((element) => matches(element, selectors));
  }

  querySelector(selectors: string): PageElement | null {
    return this.querySelectorAll(selectors)[0] ?? null;
  }

  matches(selectors: string): boolean {
    return matches(this, selectors);
  }

  closest(selectors: string): PageElement | null {
    return matches(this, selectors) ? this : (this.parentElement?.closest(selectors) ?? null);
  }

  // ---- fields and lists

  get value(): string {
    if (this.localName === 'select') return this.selectedOptions[0]?.value ?? '';
    const text = this.localName === 'option' ? this.textContent : '';
    return this.typed ?? this.attributes.get('value') ?? text;
  }

  set value(value: string) {
    if (this.localName === 'select') this.picked = this.options.find((option) => option.value === value) ?? null;
    else this.typed = String(value);
  }

  get options(): PageElement[] {
    return this.querySelectorAll('option');
  }

  get selectedOptions(): PageElement[] {
    const { options, picked } = this;
    const first = options.find((option) => option.hasAttribute('selected')) ?? options[0];
    const chosen = picked === undefined ? first : picked;
    return chosen ? [chosen] : [];
  }

  private get isChosen(): boolean {
    return this.localName === 'option' && this.closest('select')?.selectedOptions[0] === this;
  }

  get form(): PageElement | null {
    return this.closest('form');
  }

  select(): void {}

  // ---- what a player does with it

  focus(): void {
    const { ownerDocument } = this;
    const { activeElement } = ownerDocument;
    if (activeElement === this || !this.isConnected) return;
    ownerDocument.activeElement = this;
    activeElement.dispatchEvent(new Event('blur'));
    this.dispatchEvent(new Event('focus'));
  }

  blur(): void {
    if (this.ownerDocument.activeElement === this) this.ownerDocument.body.focus();
  }

  /** By a script or a key; a pointer's own click tells where it was. */
  click(details: object = { isTrusted: false, detail: 0 }): void {
    if (this.disabled) return;
    const isBox = this.getAttribute('type') === 'checkbox';
    if (isBox) this.checked = !this.checked;
    if (!this.dispatchEvent(playerEvent('click', details))) return;
    if (isBox) this.dispatchEvent(playerEvent('change'));
    if (this.getAttribute('type') === 'submit') this.form?.dispatchEvent(playerEvent('submit'));
    if (this.localName === 'summary') this.parentElement!.toggleAttribute('open', !this.parentElement!.open);
  }

  showModal(): void {
    this.focusedBefore = this.ownerDocument.activeElement;
    this.setAttribute('open', '');
    this.querySelector('button')?.focus();
  }

  close(): void {
    if (!this.open) return;
    this.removeAttribute('open');
    this.focusedBefore?.focus();
    this.dispatchEvent(new Event('close'));
  }

  setPointerCapture(pointer: number): void {
    this.ownerDocument.captors.set(pointer, this);
  }

  getBoundingClientRect(): object {
    return { left: 0, top: 0, right: 0, bottom: 0, width: 0, height: 0 };
  }

  private createStyle(): Record<string, unknown> {
    const style: Record<string, unknown> = {};
    const setProperty = (name: string, value: string): void => {
      style[name] = value;
    };
    return Object.defineProperty(style, 'setProperty', { value: setProperty });
  }

  private tellWatchers(name: string): void {
    for (const { names, tell } of this.watchers) if (names.includes(name)) queueMicrotask(tell);
  }
}
