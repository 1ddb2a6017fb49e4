import { expect, test } from 'vitest';
import { startGame } from '../../../../src/engine/runtime/start/start-engine';
import { compileShaders, runningClocks } from '../../../play/compiled-shaders';
import { fakeHost } from '../../../play/fake-host';

test("the map's shaders get all that they ask for, and leaves, grass and water move", () => {
  const host = fakeHost('https://game.test/?mode=sandbox&world=wide&seed=42');
  const game = startGame(host);
  host.page.press('startBtn');
  const play = () => {
    for (let frame = 0; frame < 5; frame++) host.frame(50);
  };
  play();
  expect(compileShaders(game.stage.scene).flatMap(({ missing }) => missing)).toEqual([]);
  expect(runningClocks(game.stage.scene, play)).toEqual(['foliageTime', 'meadowTime', 'plantTime', 'waterTime']);
});
