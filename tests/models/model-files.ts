import type { Object3D } from 'three';
import { GLTFLoader } from 'three/addons/loaders/GLTFLoader.js';
import { FleetLibrary } from '../../src/models/fleet/fleet-library';
import { modelFile } from '../../tools/assets/model-file';
import { formScene } from '../../tools/assets/part-forms';
import { bunkerPlan } from '../../tools/assets/tank-bunker';
import { tankScene } from '../../tools/assets/tank-model';
import { scoutPlan } from '../../tools/assets/tank-scout';
import { workerPlan } from '../../tools/assets/tank-worker';

const scenes: Record<string, () => Object3D> = {
  'scout.glb': () => tankScene(scoutPlan()),
  'worker.glb': () => tankScene(workerPlan()),
  'bunker.glb': () => tankScene(bunkerPlan()),
  'tech.glb': formScene,
};

/** The scene as the game gets it, through a real model file. */
async function throughFile(scene: Object3D): Promise<Object3D> {
  const bytes = await modelFile(scene);
  return (await new GLTFLoader().parseAsync(bytes.buffer as ArrayBuffer, '')).scene;
}

/** The game's own model files, or others in their place. */
export function fleetLibrary(replaced: Record<string, () => Object3D> = {}): FleetLibrary {
  const source = { ...scenes, ...replaced };
  return new FleetLibrary((file) => throughFile((source[file] as () => Object3D)()));
}
