import { type DataTexture, Mesh, MeshLambertMaterial } from 'three';
import { expect, test } from 'vitest';
import { faunaShapes } from '../../../../src/worlds/cell-planet-world/shell/fauna/fauna-bodies';
import { FAUNA_KINDS } from '../../../../src/worlds/cell-planet-world/shell/fauna/fauna-kinds';
import { FaunaRig } from '../../../../src/worlds/cell-planet-world/shell/fauna/fauna-rig';
import { paintMark } from '../../../../src/worlds/cell-planet-world/shell/view/mark-texture';
import { tissuePattern } from '../../../../src/worlds/cell-planet-world/shell/view/tissue-pattern';
import { PLANT_FORMS } from '../../../../src/worlds/cell-planet-world/shell/view/undergrowth/plant-forms';
import { expectLook, expectPicture, INK } from '../../../play/picture';

test.each(FAUNA_KINDS)('the $kind looks as it should', async ({ kind }) => {
  await expectLook(`planet/${kind}`, new FaunaRig(kind, faunaShapes(1)).root);
});

test.each(Object.entries(PLANT_FORMS))('%s look as they should', async (name, form) => {
  await expectLook(`planet/${name}`, new Mesh(form(false), new MeshLambertMaterial({ vertexColors: true })));
});

/** One channel of a texture's first texels. */
function painted({ image }: DataTexture, channel: number, side = 64): string {
  const { data, width } = image as { data: Uint8Array; width: number };
  const letterAt = (row: number, column: number): string =>
    INK[Math.floor((data[4 * (2 * row * width + column) + channel]! / 256) * INK.length)]!;
  return Array.from({ length: side / 2 }, (_, row) =>
    Array.from({ length: side }, (_, column) => letterAt(row, column)).join(''),
  ).join('\n');
}

test("the ground's cells, and the marks of shells and of a raider's aim, are painted as they should be", async () => {
  const tissue = [0, 1, 2, 3].map((channel) => painted(tissuePattern(), channel));
  const marks = [paintMark(), paintMark(0.72)].map((mark) => painted(mark, 3));
  await expectPicture('planet/painted', [...tissue, ...marks].join('\n\n'));
  expect(marks[0]).not.toBe(marks[1]);
});
