import { expect, test } from 'vitest';
import { getOrMake } from '../../../src/math/maps';
import { FakePage } from '../../play/fake-page';
import { flight } from '../structures/aircraft/flight';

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
  const { airlift, pause, fly } = flight({ page });
  expect(page.shown.get('airlift-controls')).toBe(true);
  expect(page.texts.get('airlift-hint')).toContain('WASD');
  fly(20);
  const told = [true, false].map((isPaused) => {
    pause.on = isPaused;
    act('ПИЛОТИРОВАТЬ', 'click');
    fly(1);
    const climbs = ['ВЫШЕ', 'НИЖЕ'].flatMap((label) =>
      ['pointerdown', 'pointerup'].map((event) => {
        const { y } = airlift.position;
        act(label, event);
        fly(1);
        return Math.sign(Math.round(airlift.position.y - y));
      }),
    );
    act('ПОСАДИТЬ', 'click');
    return [...climbs, airlift.phase];
  });
  expect(told).toEqual([
    [0, 0, 0, 0, 'orbit'],
    [1, 0, -1, 0, 'landing'],
  ]);
});
