import { execFileSync } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import type { Goal, Goals, Reading } from '../goal';

const script = fileURLToPath(new URL('quiet-step.ts', import.meta.url));

/** In a process of its own, as in a page: what the compiler has learnt from other games and scenes makes garbage. */
function garbageOn(world: string): Reading {
  const bytes = Number.parseFloat(
    execFileSync(process.execPath, ['--import', 'tsx', script, world], { encoding: 'utf8' }),
  );
  return { what: `${world} map, driving`, figure: bytes / 1000, limit: 20, unit: 'kB' };
}

const garbageGoal: Goal = {
  name: 'garbage of one quiet step',
  measure: async () => ['classic', 'wide'].map(garbageOn),
};

export const goals: Goals = () => [garbageGoal];
