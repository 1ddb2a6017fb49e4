import type { Goal, Goals, Reading } from '../goal';
import { BATTLES } from './browser/battles';
import { inBrowser, type OpenRun } from './browser/bench-page';
import { averageOperations, hasShaderTools, NO_SHADER_TOOLS } from './browser/shader-operations';

interface DrawCall {
  triangles: number;
  isShadow?: boolean;
  /** How many pixels it shaded, also those that were covered later. */
  pixels: number;
  shader?: string;
  /** The shares of them that took each branch of the shader. */
  branches?: number[];
}

interface PictureCost {
  /** Pixels. */
  size: number;
  calls: DrawCall[];
}

const LEVELS = [
  { name: 'low', triangles: 200 },
  { name: 'middle', triangles: 400 },
  { name: 'high', triangles: 650 },
];
/** Million operations of the fragment shaders, by quality level. */
const WORK: Partial<Record<keyof typeof BATTLES, readonly number[]>> = {
  village: [350, 422, 428],
  boss: [376, 437, 439],
};
/** Where the tank comes out of the ground may change, and the share of the picture that is land with it. */
const VIEWS: Partial<Record<keyof typeof BATTLES, string>> = {
  boss: '__tank.inspect([-340, 32, -104], [-362, 31, -156])',
};
/** One round of the culling, and the ground's tiles are cut. */
const SETTLING_FRAMES = 45;

async function costOfPictures(openRun: OpenRun, battle: keyof typeof BATTLES): Promise<Reading[]> {
  const { place, query } = BATTLES[battle];
  const page = await openRun({ query, quality: 0, isPhone: true, scripts: ['battle-player', 'picture-cost'] });
  await page.evaluate(`startBattle('${battle}')`);
  const readings: Reading[] = [];
  for (const [level, { name, triangles: limit }] of LEVELS.entries()) {
    await page.evaluate(`KorvantGame.quality(${level}); ${VIEWS[battle] ?? ''}; countFrames(${SETTLING_FRAMES})`);
    const { size, calls } = await page.evaluate<PictureCost>('pictureCost()');
    const sum = (figure: (call: DrawCall) => number): number => calls.reduce((all, call) => all + figure(call), 0);
    const inShadows = sum(({ triangles, isShadow }) => (isShadow ? triangles : 0)) / 1e3;
    const layers = sum(({ pixels }) => pixels) / size;
    const details = [
      `${inShadows.toFixed(0)} of them in the shadow pass; each pixel is shaded ${layers.toFixed(2)} times`,
    ];
    const figure = sum(({ triangles }) => triangles) / 1e3;
    readings.push({ what: `${place}, ${name}: triangles`, figure, limit, unit: 'thousand', details });
    const work = WORK[battle];
    if (!work) continue;
    const done =
      sum(({ shader, pixels, branches }) => (pixels > 0 ? pixels * averageOperations(shader!, branches!) : 0)) / 1e6;
    readings.push({
      what: `${place}, ${name}: fragment work`,
      figure: done,
      limit: work[level]!,
      unit: 'M operations',
    });
  }
  await page.close();
  return readings;
}

const goalOf = (battle: keyof typeof BATTLES): Goal => ({
  name: `what a phone's picture costs in ${BATTLES[battle].place}`,
  measure: async () =>
    hasShaderTools() ? inBrowser((openRun) => costOfPictures(openRun, battle)) : `The count ${NO_SHADER_TOOLS}`,
});

export const goals: Goals = () => (Object.keys(BATTLES) as (keyof typeof BATTLES)[]).map(goalOf);
