import { execFileSync } from 'node:child_process';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));
let isBuilt = false;

/** The folder of the built game, built anew once in a run: an old build would tell of old code. */
export function builtGame(): string {
  const build = ['--import', 'tsx', 'tools/build.ts'];
  if (!isBuilt) execFileSync(process.execPath, build, { cwd: root, stdio: ['ignore', 'ignore', 'inherit'] });
  isBuilt = true;
  return `${root}dist/`;
}
