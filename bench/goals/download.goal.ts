import { readFileSync } from 'node:fs';
import { gzipSync } from 'node:zlib';
import { listOfflineAssets } from '../../tools/offline-assets';
import { builtGame } from '../built-game';
import type { Goal, Goals } from '../goal';

const downloadGoal: Goal = {
  name: 'first download',
  async measure() {
    const folder = builtGame();
    const { entries } = await listOfflineAssets(folder);
    const bytes = entries.reduce((sum, { url }) => sum + gzipSync(readFileSync(folder + url)).length, 0);
    return [{ what: `all ${entries.length} files of the build, gzip`, figure: bytes / 1e6, limit: 8, unit: 'MB' }];
  },
};

export const goals: Goals = () => [downloadGoal];
