import { setImmediate } from 'node:timers/promises';
import { FIXED_STEP } from '../../../src/engine/runtime/frame/frame-state';
import type { WorldLoaders } from '../../../src/engine/runtime/layers/world-loaders';
import type { FlatGame } from '../../../src/engine/runtime/start/flat-game';
import { startGame } from '../../../src/engine/runtime/start/start-engine';
import type { FleetLibrary } from '../../../src/models/fleet/fleet-library';
import { fleetLibrary } from '../../models/model-files';
import { type FakeHost, fakeHost } from '../fake-host';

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

/** One fixed step of whichever world is active, without a picture. */
export function stepGame({ layers, surfaceStep }: FlatGame): void {
  layers.step(FIXED_STEP, surfaceStep.step);
}

/** Fixed steps, until the time is up, the run has ended or `beforeStep` answers true. */
export function pass(game: FlatGame, seconds: number, beforeStep?: () => unknown): void {
  for (let step = 0; step < Math.round(seconds / FIXED_STEP) && !game.run.ended; step++) {
    if (beforeStep?.() === true) return;
    stepGame(game);
  }
}
