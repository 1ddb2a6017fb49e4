import { copyFile, mkdir, readFile, writeFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';
import { WORKER_FILE } from '../src/index/worker-file.ts';
import { buildAssets } from './build-assets.ts';
import { listOfflineAssets } from './offline-assets.ts';
import { releaseRecord } from './release-record.ts';

const root = fileURLToPath(new URL('..', import.meta.url));
const dist = `${root}dist/`;

await buildAssets();
await build({ root, configFile: `${root}vite.config.ts`, logLevel: 'warn' });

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
    emptyOutDir: false,
    rolldownOptions: {
      input: `${root}src/sw/offline-worker.ts`,
      output: { format: 'iife', entryFileNames: WORKER_FILE },
    },
  },
});

const { version, entries } = offline;
const totalBytes = entries.reduce((sum, { bytes }) => sum + bytes, 0);
const workerBytes = (await readFile(dist + WORKER_FILE)).length;
await writeFile(
  `${dist}offline-assets.json`,
  JSON.stringify({ version, files: entries.length, totalBytes, workerBytes, entries }),
);
console.log(`built ${entries.length} files, ${(totalBytes / 1e6).toFixed(1)} MB`);
