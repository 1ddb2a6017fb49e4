import { createHash } from 'node:crypto';
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';
import { buildAssets } from './build-assets.ts';

const root = fileURLToPath(new URL('..', import.meta.url));
const dist = `${root}dist/`;
const digest = (bytes: Uint8Array | string): string => createHash('sha256').update(bytes).digest('hex');

await buildAssets();
await build({ root, configFile: `${root}vite.config.ts`, logLevel: 'warn' });

const files = (await readdir(dist, { recursive: true, withFileTypes: true }))
  .filter((entry) => entry.isFile())
  .map((entry) => `${entry.parentPath}/${entry.name}`.replaceAll('//', '/').slice(dist.length))
  .sort();
const entries = await Promise.all(
  files.map(async (file) => {
    const bytes = await readFile(dist + file);
    return { url: `./${file}`, bytes: bytes.length, sha256: digest(bytes) };
  }),
);
const version = `tank-korvant-${digest(JSON.stringify(entries)).slice(0, 12)}`;

// The worker is a classic script of its own: it must not share a chunk with the page.
await build({
  root,
  configFile: false,
  publicDir: false,
  logLevel: 'warn',
  define: { OFFLINE: JSON.stringify({ version, entries }) },
  build: {
    target: 'es2022',
    emptyOutDir: false,
    rolldownOptions: { input: `${root}src/sw/offline-worker.ts`, output: { format: 'iife', entryFileNames: 'sw.js' } },
  },
});
const workerBytes = (await readFile(`${dist}sw.js`)).length;
const totalBytes = entries.reduce((sum, entry) => sum + entry.bytes, 0);
await writeFile(
  `${dist}offline-assets.json`,
  JSON.stringify({ version, files: files.length, totalBytes, workerBytes, entries }),
);
console.log(`built ${files.length} files, ${(totalBytes / 1e6).toFixed(1)} MB`);
