import { createHash } from 'node:crypto';
import { readdir, readFile } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';
import type { OfflineAssetEntry, OfflineBuild } from '../src/sw/worker-runtime.ts';

const digest = (bytes: Uint8Array | string): string => createHash('sha256').update(bytes).digest('hex');

/** Every file of a built folder as the offline worker checks it, and the version that follows from them. */
export async function listOfflineAssets(folder: string): Promise<OfflineBuild> {
  const found = await readdir(folder, { recursive: true, withFileTypes: true });
  const files = found
    .filter((entry) => entry.isFile())
    .map((entry) => relative(folder, join(entry.parentPath, entry.name)).replaceAll(sep, '/'))
    .sort();
  const entries: OfflineAssetEntry[] = await Promise.all(
    files.map(async (file) => {
      const bytes = await readFile(join(folder, file));
      return { url: `./${file}`, bytes: bytes.length, sha256: digest(bytes) };
    }),
  );
  return { version: `tank-korvant-${digest(JSON.stringify(entries)).slice(0, 12)}`, entries };
}
