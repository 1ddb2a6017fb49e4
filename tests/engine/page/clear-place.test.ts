import { expect, test } from 'vitest';
import { clearPlace } from '../../../src/engine/page/clear-place';
import { placeOnScreen } from '../../../src/engine/page/screen-place';
import { FakePage } from '../../play/fake-page';

const screen = { left: 0, top: 0, right: 400, bottom: 800 };
/** 40 px square round its place. */
const mark = { left: -20, top: -20, right: 20, bottom: 20 };
const orders = { left: 0, top: 0, right: 400, bottom: 200 };
const tools = { left: 0, top: 500, right: 150, bottom: 800 };

test.each([
  ['stays where it is free', { x: 200, y: 400 }, { x: 200, y: 400 }],
  ['stays on the screen', { x: 395, y: 400 }, { x: 380, y: 400 }],
  ['stays on the screen below', { x: 200, y: 799 }, { x: 200, y: 780 }],
  ['goes below what hangs at the top', { x: 200, y: 90 }, { x: 200, y: 220 }],
  ['stays at the edge, above what stands there', { x: 0, y: 560 }, { x: 20, y: 480 }],
  ['leaves the edge where that is nearer', { x: 100, y: 700 }, { x: 170, y: 700 }],
])('a mark %s', (_, wanted, place) => {
  expect(clearPlace(wanted, mark, [orders, tools], screen)).toEqual(place);
});

test('a mark goes round the corner where panels fill its edge and what is beside it', () => {
  const column = { left: 0, top: 200, right: 100, bottom: 800 };
  const row = { left: 100, top: 500, right: 400, bottom: 800 };
  expect(clearPlace({ x: 20, y: 700 }, mark, [orders, column, row], screen)).toEqual({ x: 120, y: 480 });
});

test('a mark stands on that side of the middle where its place is', () => {
  const page = new FakePage();
  placeOnScreen(page, 'cross', { x: 0.5, y: 0.2 });
  expect(page.styles.get('cross transform')).toBe('translate(25.00dvw, -10.00dvh)');
});
