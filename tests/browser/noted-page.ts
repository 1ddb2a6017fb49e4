import type { PageHost } from '../../src/engine/contracts/page-host';
import { SilentPage } from '../play/silent-page';

export interface NotedCall {
  name: 'text' | 'show' | 'style' | 'attribute' | 'className' | 'bodyClass' | 'append';
  values: (string | boolean | undefined)[];
  /** What the panel did to its new element by itself. */
  element?: { className: string; innerHTML: string };
}

/** Notes in Node what the engine's panels ask of the page, so that a browser can do it again without the engine. */
export class NotedPage extends SilentPage implements PageHost {
  readonly calls: NotedCall[] = [];

  text = this.note('text');
  show = this.note('show');
  style = this.note('style');
  attribute = this.note('attribute');
  className = this.note('className');
  bodyClass = this.note('bodyClass');

  append<T extends HTMLElement>(...values: [tag: string, id: string, parentId?: string]): T {
    // What a panel does to it beyond that adds nothing that is seen.
    const silent = Object.create({ setAttribute() {}, addEventListener() {}, querySelector: () => null });
    const element = Object.assign(silent, { className: '', innerHTML: '' });
    this.calls.push({ name: 'append', values, element });
    return element;
  }

  onPress(): void {}

  private note(name: NotedCall['name']) {
    return (...values: (string | boolean | undefined)[]): void => {
      this.calls.push({ name, values });
    };
  }
}

/** Runs in the browser. */
export function doAgain(calls: NotedCall[]): void {
  const find = (id: unknown): HTMLElement => {
    const element = document.getElementById(String(id));
    if (!element) throw new Error(`No element ${id}`);
    return element;
  };
  for (const { name, values, element } of calls) {
    const [id, a, b] = values;
    if (name === 'text') find(id).textContent = String(a);
    else if (name === 'show') find(id).hidden = !a;
    else if (name === 'style') find(id).style.setProperty(String(a), String(b));
    else if (name === 'attribute')
      b === undefined ? find(id).removeAttribute(String(a)) : find(id).setAttribute(String(a), String(b));
    else if (name === 'className') find(id).classList.toggle(String(a), Boolean(b));
    else if (name === 'bodyClass') document.body.classList.toggle(String(id), Boolean(a));
    else {
      const made = document.createElement(String(id));
      made.id = String(a);
      made.className = element?.className ?? '';
      made.innerHTML = element?.innerHTML ?? '';
      (b === undefined ? document.body : find(b)).append(made);
    }
  }
}
