import { setImmediate } from 'node:timers/promises';
import type { WorldLoaders } from '../src/engine/runtime/layers/world-loaders';
import type { FlatGame } from '../src/engine/runtime/start/flat-game';
import { startGame } from '../src/engine/runtime/start/start-engine';
import type { FleetLibrary } from '../src/models/fleet/fleet-library';
import { type FakeHost, fakeHost } from '../tests/engine/fake-host';
import { fleetLibrary } from '../tests/models/model-files';

/** With the game's own model files: bodies, hits and paint cost what they cost in the page. */
export async function loadForms(): Promise<FleetLibrary> {
  const forms = fleetLibrary();
  await forms.loadFleetAssets();
  return forms;
}

export async function playableGame(query: string, loaders?: WorldLoaders): Promise<{ game: FlatGame; host: FakeHost }> {
  const forms = await loadForms();
  const host = fakeHost(`https://game.test/?${query}`);
  const game = startGame({ ...host, forms }, undefined, loaders);
  host.page.press('startBtn');
  game.godMode.set(true);
  // An operation may begin in a further world.
  while (game.layers.active === 'loading') await setImmediate();
  const { error } = game.layers.state();
  if (error) throw new Error(`The world of "${query}" did not load: ${error}`);
  return { game, host };
}
