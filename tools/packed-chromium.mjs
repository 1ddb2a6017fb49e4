import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { brotliDecompressSync } from 'node:zlib';
import { root } from './install.mjs';

const modules = join(root, 'node_modules');
const archives = join(modules, '@sparticuz/chromium/bin');
const fonts = join(modules, 'dejavu-fonts-ttf/ttf');
/** A new install empties it, so it never holds another version than the package. */
const home = join(modules, '.cache/chromium');

/** The Chromium inside an optional dependency: for Linux x64, without root. Undefined elsewhere. */
export function packedChromium() {
  if (process.platform !== 'linux' || process.arch !== 'x64' || !existsSync(archives)) return undefined;
  if (!existsSync(home)) unpack();
  const env = { ...process.env, LD_LIBRARY_PATH: join(home, 'lib'), FONTCONFIG_FILE: join(home, 'fonts.conf') };
  return { executablePath: join(home, 'chromium'), env };
}

function unpack() {
  mkdirSync(dirname(home), { recursive: true });
  // An interrupted run must not leave half a browser behind.
  const draft = mkdtempSync(`${home}-`);
  const inflate = (name) => brotliDecompressSync(readFileSync(join(archives, name)));
  writeFileSync(join(draft, 'chromium'), inflate('chromium.br'), { mode: 0o755 });
  // The software renderer, and the NSS libraries that a bare system lacks.
  for (const name of ['swiftshader.tar.br', 'al2023.tar.br']) {
    execFileSync('tar', ['-x', '-f', '-', '-C', draft], { input: inflate(name) });
  }
  // The layout tests need a face that the page's labels are fitted to.
  const config = `<fontconfig><dir>${fonts}</dir><cachedir>${join(home, 'font-cache')}</cachedir></fontconfig>`;
  writeFileSync(join(draft, 'fonts.conf'), config);
  renameSync(draft, home);
}
