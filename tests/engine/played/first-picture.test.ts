import { expect, test } from 'vitest';
import { playableGame } from '../../play/games/playable-game';
import { placeOnPage } from '../../play/screen';

/** On these maps the ground near the target has no room for a tank. */
test.each([
  ['launch', 'classic', 1234],
  ['freight', 'classic', 4],
  ['fishing', 'classic', 1234],
  ['coop', 'classic', 3],
  ['launch', 'wide', 77],
])('%s on %s map %i begins with its target in the middle of the picture, and a sign on it', async (id, map, code) => {
  const { host } = await playableGame(`mode=operations&operation=${id}&world=${map}&seed=${code}`);
  for (let frame = 0; frame < 4; frame++) host.frame(50);
  const sign = placeOnPage(host.page, 'world-mission-marker');
  expect(Math.abs(sign?.x ?? 1)).toBeLessThan(0.1);
  expect(Math.abs(sign?.y ?? 1)).toBeLessThan(0.6);
  expect(host.page.classes.has('world-mission-marker offscreen')).toBe(false);
});
