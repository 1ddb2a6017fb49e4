import { readFile } from 'node:fs/promises';
import { GLTFLoader } from 'three/addons/loaders/GLTFLoader.js';
import type { ModelFile } from '../../src/engine/contracts/engine-host';
import { buildAsset } from '../../tools/build-assets';

/** One of the game's own model files, as the page would fetch it. It is drawn first if it is out of date. */
export async function loadDrawnModel(path: string): Promise<ModelFile> {
  const bytes = await readFile(await buildAsset(path));
  return new GLTFLoader().parseAsync(new Uint8Array(bytes).buffer, '');
}
