import { expect, test } from 'vitest';
import { AirliftPanel } from '../../../src/engine/page/airlift-panel';
import { getOrMake } from '../../../src/math/maps';
import { FakePage } from '../../play/fake-page';

/** A page with an element for the panel, whose buttons are found by their marks. */
function pageWithPanel() {
  const buttons = new Map<string, EventTarget>();
  const panel = {
    innerHTML: '',
    querySelector: (mark: string) =>
      getOrMake(buttons, mark.slice(1, -1), () => Object.assign(new EventTarget(), { setPointerCapture() {} })),
  };
  const page = Object.assign(new FakePage(), { append: () => panel as never });
  const act = (label: string, event: string): void => {
    const mark = new RegExp(`(data-action="\\w+")>${label}`).exec(panel.innerHTML)?.[1] ?? 'none';
    buttons.get(mark)?.dispatchEvent(new Event(event, { cancelable: true }));
  };
  return { page, act };
}

test('the buttons under the helicopter fly it while they are held, and do nothing in a pause', () => {
  const { page, act } = pageWithPanel();
  const told: unknown[] = [];
  let isPaused = false;
  new AirliftPanel(page).open(
    {
      isPaused: () => isPaused,
      switchPilot: () => void told.push('pilot'),
      changeHeight: (direction) => void told.push(direction),
      land: () => void told.push('land'),
    },
    true,
  );
  expect(page.shown.get('airlift-controls')).toBe(true);
  for (isPaused of [false, true]) {
    act('ПИЛОТИРОВАТЬ', 'click');
    for (const label of ['ВЫШЕ', 'НИЖЕ']) for (const event of ['pointerdown', 'pointerup']) act(label, event);
    act('ПОСАДИТЬ', 'click');
  }
  expect(told).toEqual(['pilot', 1, 0, -1, 0, 'land', 0, 0]);
});
