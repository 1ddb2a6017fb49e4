import { findChromium, NO_CHROMIUM } from './browser.mjs';
import { fail, installWhatIsMissing, run } from './install.mjs';

installWhatIsMissing();
for (const script of ['typecheck', 'lint', 'test:node']) run(`npm run ${script}`);
if (!findChromium()) fail(`The browser tests could not run. ${NO_CHROMIUM}`);
run('npm run test:browser');
