import type { DataTexture } from 'three';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { FUNGUS_KINDS } from '../../../src/worlds/underworld/flora/fungus';
import { buildFungusArt } from '../../../src/worlds/underworld/flora/fungus-art';
import { PaintedPath, paintTwice } from '../../play/painted-canvas';
import { expectPicture } from '../../play/picture';
import { drawChannels } from '../../play/shader-pictures';

beforeAll(() => void vi.stubGlobal('Path2D', PaintedPath));
afterAll(() => void vi.unstubAllGlobals());

test.each(FUNGUS_KINDS)('the card of a %s shows it, and what of it glows', async (kind) => {
  const { dry, wet } = await paintTwice((makeCanvas) => buildFungusArt(makeCanvas, kind));
  expect([wet.map, wet.emissiveMap].map(Boolean)).toEqual([true, true]);
  // The foot stands in the first row.
  const pictures = [dry.map, dry.emissiveMap].map((map) =>
    drawChannels(map as DataTexture)
      .split('\n')
      .reverse(),
  );
  await expectPicture(`cave/fungus-${kind}`, pictures.map((rows) => rows.join('\n')).join('\n\n'), 6);
});
