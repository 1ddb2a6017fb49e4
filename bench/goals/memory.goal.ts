/*
 * Weighs one browser page after a tour through all the worlds and back. The tour runs first, then
 * a garbage collection, then the heap and the WebGL memory are read from the same page. Their sum
 * is the figure held to the limit, and the shares go into the details.
 */
import type { Goals, Reading } from '../goal';
import { inBrowser, type OpenRun } from './browser/bench-page';

/** The flat map is built for the globe too. */
const QUERY = 'mode=sandbox&world=arcade-globe&seed=42';
const LIMIT = 400; // MB

/** Every world is drawn for a while, so that it hands its meshes to WebGL. The way back wakes the apocalypse. */
const THROUGH_ALL_WORLDS = `(async () => {
  const lookRound = () => {
    for (let turn = 0; turn < 8; turn++) {
      __tank.aim((turn * Math.PI) / 4, 0.1);
      KorvantGame.fire();
      countFrames(20);
    }
  };
  KorvantGame.godMode(true);
  for (const way of ['enterUnderworld', 'enterCellWorld', 'enterCellPlanet', 'exitCellPlanet', 'exitCellWorld', 'exitUnderworld']) {
    lookRound();
    if (!(await __tank[way]())) throw new Error(way + ' failed');
  }
  while (!__tank.globeState().content.apocalypse?.phase) await new Promise((later) => setTimeout(later, 50));
  __tank.advanceSim(17);
  lookRound();
})()`;

async function weigh(openRun: OpenRun): Promise<Reading[]> {
  const page = await openRun({ query: QUERY, quality: 2, scripts: ['graphics-memory'] });
  await page.evaluate(THROUGH_ALL_WORLDS);
  const session = await page.context().newCDPSession(page);
  // Without this, garbage that merely awaits collection would count, and the figure would depend
  // on when the engine last cleaned up.
  await session.send('HeapProfiler.collectGarbage');
  // The contents of array buffers lie outside the JavaScript heap, so usedSize alone would miss
  // them.
  const { usedSize, backingStorageSize } = await session.send('Runtime.getHeapUsage');
  const { buffers, textures } = await page.evaluate<{ buffers: number; textures: number }>('graphicsMemory()');
  const shares = Object.entries({
    'JavaScript heap after a collection': usedSize / 1e6,
    'array buffers and script texts': backingStorageSize / 1e6,
    'WebGL buffers': buffers / 1e6,
    'WebGL textures and render targets, without the canvas': textures / 1e6,
  });
  const figure = shares.reduce((sum, [, size]) => sum + size, 0);
  // Rounded for reading only: four shares of 10.4 show as 10 each, while the figure is 41.6.
  const details = shares.map(([what, size]) => `${what}: ${size.toFixed(0)} MB`);
  return [{ what: 'high quality', figure, limit: LIMIT, unit: 'MB', details }];
}

export const goals: Goals = () => [
  { name: 'heap and buffers with all worlds loaded', measure: () => inBrowser(weigh) },
];
