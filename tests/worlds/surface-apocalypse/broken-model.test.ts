import { Group } from 'three';
import { expect, test, vi } from 'vitest';
import { startGame } from '../../../src/engine/runtime/start/start-engine';
import { fakeHost } from '../../play/fake-host';

// A file of its own: the models are loaded once for a page.
test('a broken model file leaves the mountain asleep, and the next return tries again', async () => {
  const host = fakeHost('https://game.test/?mode=sandbox&world=classic&seed=7');
  const loadModel = vi.fn(host.loadModel);
  const game = startGame({ ...host, loadModel });
  loadModel.mockResolvedValueOnce({ scene: new Group(), animations: [] });
  await game.apocalypse.load();
  expect([game.apocalypse.state(), host.page.classes.has('apocalypse-active')]).toEqual([{ started: false }, false]);
  expect(JSON.stringify(game.journal.state())).toContain('apocalypse-load-error');
  await game.apocalypse.load();
  expect(game.apocalypse.state()).toMatchObject({ phase: 'earthquake' });
});
