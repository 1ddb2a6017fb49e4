import { findChromium } from './browser.mjs';
import { installWhatIsMissing, run } from './install.mjs';

installWhatIsMissing();
run('npx', 'tsc', '-p', 'tsconfig.json');
run('npx', 'tsc', '-p', 'src/sw');
run('npx', 'tsc', '-p', 'tests');
run('npx', 'biome', 'ci', '--colors=off');
run('npx', 'vitest', 'run', '--project', 'node');
run('npx', 'tsx', 'tools/build.ts');
if (findChromium() || process.env.CI) {
  run('npx', 'vitest', 'run', '--project', 'browser');
} else {
  console.log('No Chromium found, browser tests left out: install the package "chromium" or set CHROMIUM to its path.');
}
