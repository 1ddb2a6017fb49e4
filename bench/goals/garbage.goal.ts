import { execFileSync } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import type { Goal, Goals, Reading } from '../goal';
import { QUIET_WORLDS } from './quiet-worlds';

const script = fileURLToPath(new URL('quiet-step.ts', import.meta.url));

/** In a process of its own, as in a page: what the compiler has learnt from other games and scenes makes garbage. */
function garbageIn(world: string): Reading {
  const bytes = Number.parseFloat(
    execFileSync(process.execPath, ['--import', 'tsx', script, world], { encoding: 'utf8' }),
  );
  return { what: `${world}, driving`, figure: bytes / 1000, limit: 20, unit: 'kB' };
}

const garbageGoal: Goal = {
  name: 'garbage of one quiet step',
  measure: async () => Object.keys(QUIET_WORLDS).map(garbageIn),
};

export const goals: Goals = () => [garbageGoal];
