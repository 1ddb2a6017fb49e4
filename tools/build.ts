import { copyFile, mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';
import { WORKER_FILE } from '../src/index/worker-file.ts';
import { buildAssets } from './build-assets.ts';
import { listOfflineAssets } from './offline-assets.ts';
import { releaseRecord } from './release-record.ts';

const root = fileURLToPath(new URL('..', import.meta.url));
const dist = `${root}dist/`;
const sourceMaps = `${root}source-maps/`;

/** They explain the stack traces of a player's journal, but nobody should have to download them. */
async function setSourceMapsAside(): Promise<void> {
  await mkdir(sourceMaps, { recursive: true });
  const maps = (await readdir(dist, { recursive: true })).filter((file) => file.endsWith('.map'));
  for (const file of maps) await rename(dist + file, sourceMaps + basename(file));
}

await rm(sourceMaps, { recursive: true, force: true });
await buildAssets();
await build({ root, configFile: `${root}vite.config.ts`, logLevel: 'warn' });
await setSourceMapsAside();

await mkdir(`${dist}licenses`, { recursive: true });
for (const library of ['three', 'cannon-es']) {
  await copyFile(`${root}node_modules/${library}/LICENSE`, `${dist}licenses/${library}.txt`);
}
await writeFile(`${dist}release.json`, JSON.stringify(releaseRecord(root), null, 2));

// The worker is a classic script of its own: it must not share a chunk with the page.
const offline = await listOfflineAssets(dist);
await build({
  root,
  configFile: false,
  publicDir: false,
  logLevel: 'warn',
  define: { OFFLINE_BUILD: JSON.stringify(offline) },
  build: {
    target: 'es2022',
    sourcemap: 'hidden',
    emptyOutDir: false,
    rolldownOptions: {
      input: `${root}src/sw/offline-worker.ts`,
      output: { format: 'iife', entryFileNames: WORKER_FILE },
    },
  },
});
await setSourceMapsAside();

const { version, entries } = offline;
const totalBytes = entries.reduce((sum, { bytes }) => sum + bytes, 0);
const workerBytes = (await readFile(dist + WORKER_FILE)).length;
await writeFile(
  `${dist}offline-assets.json`,
  JSON.stringify({ version, files: entries.length, totalBytes, workerBytes, entries }),
);
console.log(`built ${entries.length} files, ${(totalBytes / 1e6).toFixed(1)} MB`);
