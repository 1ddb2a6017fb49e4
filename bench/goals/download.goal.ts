/*
 * Weighs the built game from its list of offline assets, without a browser. One figure is the
 * gzipped size of the files needed for the flat map, the other the unpacked size of all entries.
 */
import { readFileSync } from 'node:fs';
import { gzipSync } from 'node:zlib';
import { listOfflineAssets } from '../../tools/offline-assets';
import { builtGame } from '../built-game';
import type { Goal, Goals } from '../goal';

/** What the page fetches until the flat map can be played. */
const BEFORE_ANY_WORLD =
  /index\.html|assets\/(index|engine|three|backdrop|rolldown)|models\/fleet|textures\/(sky|surface)/;

const downloadGoal: Goal = {
  name: 'first download',
  async measure() {
    const folder = builtGame();
    const { entries } = await listOfflineAssets(folder);
    const first = entries.filter(({ url }) => BEFORE_ANY_WORLD.test(url));
    // Each file is packed on its own, so text that two files share is counted twice.
    const packed = first.reduce((sum, { url }) => sum + gzipSync(readFileSync(folder + url)).length, 0);
    const whole = entries.reduce((sum, { bytes }) => sum + bytes, 0);
    return [
      { what: `the ${first.length} files of the flat map, gzip`, figure: packed / 1e6, limit: 1.6, unit: 'MB' },
      { what: `the offline copy, all ${entries.length} files`, figure: whole / 1e6, limit: 12, unit: 'MB' },
    ];
  },
};

export const goals: Goals = () => [downloadGoal];
