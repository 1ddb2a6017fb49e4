import { expect, test } from 'vitest';
import { startGame } from '../../../../src/engine/runtime/start/start-engine';
import { compileShaders, runningClocks } from '../../../play/compiled-shaders';
import { fakeHost } from '../../../play/fake-host';
import { expectShaderPictures } from '../../../play/shader-pictures';
import { expectShaderSheet } from '../../../play/shader-sheet';

test("the map's shaders get all that they ask for, and leaves, grass and water move", async () => {
  const host = fakeHost('https://game.test/?mode=sandbox&world=wide&seed=42');
  const game = startGame(host);
  host.page.press('startBtn');
  const play = () => {
    for (let frame = 0; frame < 5; frame++) host.frame(50);
  };
  play();
  const shaders = compileShaders(game.stage.scene);
  expect(shaders.flatMap(({ missing }) => missing)).toEqual([]);
  await expectShaderPictures('shaders/wide', game.stage.scene);
  await expectShaderSheet('shaders/wide-painted', game.stage.scene, game.player.pos);
  expect(runningClocks(game.stage.scene, play)).toEqual(['foliageTime', 'meadowTime', 'plantTime', 'waterTime']);
  // The shores follow a crater.
  const { waterBed } = shaders.find(({ uniforms }) => 'waterBed' in uniforms)!.uniforms;
  const { version } = waterBed!.value;
  game.terrain.deformCrater(game.player.pos.x, game.player.pos.z, 9, 2);
  expect(waterBed!.value.version).toBeGreaterThan(version);
});
