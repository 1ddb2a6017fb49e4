import { fileURLToPath } from 'node:url';
import { expect } from 'vitest';
import type { FakePage } from './fake-page';

/** What of the page tells the player what to do, where it is, and how it went. */
const ORDERS =
  /^(arcade-panel|big|boss|contract-(count|panel|toggle)|event|first-|foes-row|launcher|operation|ovmsg|route|task|wave-label|world-mission)/;

/** Each line once, as the player first reads it. Figures differ from run to run and are left out. */
export function noteOrders(page: FakePage): () => string {
  const lines = new Set<string>();
  const note = (id: string, line: string): void => {
    if (ORDERS.test(id)) lines.add(`${id}: ${line.replace(/[\d.,]+/g, '#')}`);
  };
  const { text, show, attribute, className } = page;
  page.text = (id, words) => {
    text.call(page, id, words);
    note(id, words);
  };
  page.show = (id, isShown) => {
    show.call(page, id, isShown);
    note(id, isShown ? '(shown)' : '(hidden)');
  };
  page.attribute = (id, name, value) => {
    attribute.call(page, id, name, value);
    note(id, `${name} ${value}`);
  };
  page.className = (id, name, isOn) => {
    className.call(page, id, name, isOn);
    note(id, `${isOn ? '' : 'not '}${name}`);
  };
  return () => [...lines].join('\n');
}

/** Compares them with the known ones in `tests/pictures/orders`. */
export async function expectOrders(name: string, orders: string): Promise<void> {
  await expect(orders).toMatchFileSnapshot(fileURLToPath(new URL(`../pictures/orders/${name}.txt`, import.meta.url)));
}
