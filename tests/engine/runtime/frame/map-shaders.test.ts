import { expect, test } from 'vitest';
import { MINIMAP_SIZE } from '../../../../src/engine/rendering/minimap-player';
import { startGame } from '../../../../src/engine/runtime/start/start-engine';
import { compileShaders, runningClocks } from '../../../play/compiled-shaders';
import { fakeHost } from '../../../play/fake-host';
import { PaintedCanvas } from '../../../play/painted-canvas';
import { expectPicture } from '../../../play/picture';
import { expectShaderPictures } from '../../../play/shader-pictures';
import { expectShaderSheet } from '../../../play/shader-sheet';

const host = fakeHost('https://game.test/?mode=sandbox&world=wide&seed=42');
const makeCanvas = (width: number, height: number) =>
  width === MINIMAP_SIZE ? (new PaintedCanvas(width, height) as never) : undefined;
Object.assign(host, { makeCanvas });
const game = startGame(host);
host.page.press('startBtn');
const play = () => {
  for (let frame = 0; frame < 5; frame++) host.frame(50);
};

test('the minimap of the wide map shows land and railway, and all that matters there', async () => {
  const canvas = new PaintedCanvas(MINIMAP_SIZE, MINIMAP_SIZE);
  host.page.mapPen = canvas.getContext();
  play();
  host.page.mapPen = undefined;
  await expectPicture('maps/wide', await canvas.inLetters(2));
});

test("the map's shaders get all that they ask for, and leaves, grass and water move", async () => {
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
