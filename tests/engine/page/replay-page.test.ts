import { expect, test } from 'vitest';
import { showReplayProgress } from '../../../src/engine/page/replay-page';
import { FakePage } from '../../play/fake-page';

test("the replay's slider moves along, but not while the player holds it", () => {
  const held = { activeElement: undefined as unknown };
  const slider = { value: '0', ownerDocument: held };
  const page = Object.assign(new FakePage(), { element: () => slider as never });
  showReplayProgress(page, 0.42);
  held.activeElement = slider;
  showReplayProgress(page, 0.9);
  expect(slider.value).toBe('42');
});
