import { randomUUID } from 'node:crypto';
import { mkdir, readdir, rename, stat, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { fileURLToPath } from 'node:url';
import { CREATURE_CREDITS, drawCreature } from './assets/creatures/index.ts';
import { cytoplasmTexture } from './assets/cytoplasm.ts';
import { groundTexture } from './assets/ground.ts';
import { iconFiles } from './assets/icons.ts';
import { modelFile } from './assets/model-file.ts';
import { formScene } from './assets/part-forms.ts';
import { skyTexture } from './assets/sky.ts';
import { bunkerPlan } from './assets/tank-bunker.ts';
import { tankScene } from './assets/tank-model.ts';
import { scoutPlan } from './assets/tank-scout.ts';
import { workerPlan } from './assets/tank-worker.ts';

const publicFolder = fileURLToPath(new URL('../public/', import.meta.url));
const scriptFolder = fileURLToPath(new URL('./assets/', import.meta.url));

interface Asset {
  /** What is written anew when it changes; a missing file is written anyway. */
  scripts: RegExp;
  make(): Promise<string | Uint8Array>;
}

const models = /tank|gear|track|fittings|solid|sculptor|model|forms/;
const textures = /noise/;
const creature = (name: Parameters<typeof drawCreature>[0]): Asset => ({
  scripts: new RegExp(`creatures.(${name}|kit|index).*ts$|model-file|noise`),
  make: () => drawCreature(name),
});

/** Everything that the game reads from files. The repository keeps the scripts that draw it, not the pictures. */
const assets: Record<string, Asset> = {
  'models/fleet-1.16/scout.glb': { scripts: models, make: () => modelFile(tankScene(scoutPlan())) },
  'models/fleet-1.16/worker.glb': { scripts: models, make: () => modelFile(tankScene(workerPlan())) },
  'models/fleet-1.16/bunker.glb': { scripts: models, make: () => modelFile(tankScene(bunkerPlan())) },
  'models/fleet-1.16/tech.glb': { scripts: models, make: () => modelFile(formScene()) },
  'models/underworld-1/spider.glb': creature('spider'),
  'models/underworld-1/bat.glb': creature('bat'),
  'models/underworld-1/demon.glb': creature('demon'),
  'models/underworld-1/CREDITS.txt': { scripts: /creatures.index/, make: async () => CREATURE_CREDITS },
  'textures/sky.webp': { scripts: new RegExp(`sky|${textures.source}`), make: skyTexture },
  'textures/surface.webp': { scripts: new RegExp(`ground|${textures.source}`), make: groundTexture },
  'textures/cytoplasm-neurons-v1.webp': { scripts: /cytoplasm|noise/, make: cytoplasmTexture },
  ...Object.fromEntries(Object.entries(iconFiles).map(([name, make]) => [`icons/${name}`, { scripts: /icons/, make }])),
};

const changed = async (file: string): Promise<number> => (await stat(file).catch(() => undefined))?.mtimeMs ?? 0;

/** Writes the file if it is missing or older than its scripts, and tells where it lies. */
export async function buildAsset(name: string): Promise<string> {
  const asset = assets[name];
  if (!asset) throw new Error(`No script draws ${name}`);
  const file = publicFolder + name;
  const scripts = (await readdir(scriptFolder, { recursive: true })).filter((script) => asset.scripts.test(script));
  const ages = await Promise.all(scripts.map((script) => changed(scriptFolder + script)));
  if ((await changed(file)) > Math.max(...ages)) return file;
  await mkdir(dirname(file), { recursive: true });
  // Tests ask side by side: none may read a file that is half written.
  const draft = `${file}.${randomUUID()}`;
  await writeFile(draft, await asset.make());
  await rename(draft, file);
  console.log(`drew ${name}`);
  return file;
}

export async function buildAssets(): Promise<void> {
  for (const name of Object.keys(assets)) await buildAsset(name);
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await buildAssets();
