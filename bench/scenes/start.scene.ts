/*
 * Times a complete engine start on a fake host, for two kinds of map. The forms are loaded once
 * beforehand and stay outside the clock.
 */
import { startGame } from '../../src/engine/runtime/start/start-engine';
import { fakeHost } from '../../tests/play/fake-host';
import { loadForms } from '../../tests/play/games/playable-game';
import type { Scene, Stage } from '../scene';

/** Each step starts the whole engine on another map code. */
const starts = (world: string) => async (): Promise<Stage> => {
  const forms = await loadForms();
  let seed = 0;
  let entities = 0;
  return {
    step() {
      // Each stage counts from 1 again, so the warm-up and the timed run start the same five maps.
      const host = fakeHost(`https://game.test/?mode=sandbox&world=${world}&seed=${++seed}`);
      entities = startGame({ ...host, forms }).registry.entities.length;
    },
    result: () => [entities],
  };
};

const phases = [{ name: 'start-up pass', steps: 5 }];

export const scenes: Scene[] = [
  { name: 'classic map', phases, build: starts('classic') },
  { name: 'wide map', phases, build: starts('wide') },
];
