import { expect, test } from 'vitest';
import { platformInfo } from '../../src/store/platform-info';

test.each([
  ['an iPhone', 'Mozilla (iPhone; CPU iPhone OS 19)', 'iPhone', 5, true],
  ['an iPad, which calls itself a Mac', 'Mozilla (Macintosh)', 'MacIntel', 5, true],
  ['a Mac', 'Mozilla (Macintosh)', 'MacIntel', 0, false],
  ['an Android phone', 'Mozilla (Linux; Android 16)', 'Linux armv81', 5, false],
])('%s is told how to install the game only where no browser offers it', (_, userAgent, platform, fingers, apple) => {
  const device = { userAgent, platform, maxTouchPoints: fingers };
  expect(platformInfo(device, () => ({ matches: false }))).toEqual({ apple, standalone: false });
  expect(platformInfo(device, (query) => ({ matches: query.includes('standalone') })).standalone).toBe(true);
});
