import { type Object3D, SkinnedMesh } from 'three';
import type { ModelFile } from '../../engine/contracts/engine-host';
import { readTurnsEvenly } from './even-turns';

const ACTOR_IDS = ['spider', 'demon', 'bat'] as const;
export type ActorId = (typeof ACTOR_IDS)[number];

type LoadModel = (path: string) => Promise<ModelFile>;

const models = new Map<ActorId, ModelFile>();
let loading: Promise<void> | undefined;

/** Loads the three models once for the page. After a failure the next call tries all of them again. */
export function preloadUnderworldActors(loadModel: LoadModel): Promise<void> {
  loading ??= Promise.all(ACTOR_IDS.map((id) => load(id, loadModel))).then(
    () => undefined,
    (error: unknown) => {
      loading = undefined;
      throw error;
    },
  );
  return loading;
}

async function load(id: ActorId, loadModel: LoadModel): Promise<void> {
  const file = await loadModel(`models/underworld-1/${id}.glb`);
  const meshes = skinnedMeshesOf(file.scene);
  if (meshes.length === 0 || file.animations.length === 0) throw new Error(`Missing animated skin: ${id}`);
  for (const mesh of meshes) {
    // Its bounds move with the animation.
    mesh.frustumCulled = false;
    // Shards get new positions but keep other attributes: with this one they keep their cracks.
    mesh.geometry.setAttribute('restPosition', mesh.geometry.getAttribute('position'));
  }
  file.animations.forEach(readTurnsEvenly);
  models.set(id, file);
}

export function actorModel(id: ActorId): ModelFile {
  const file = models.get(id);
  if (!file) throw new Error('Actor assets are not ready');
  return file;
}

export function skinnedMeshesOf(model: Object3D): SkinnedMesh[] {
  const meshes: SkinnedMesh[] = [];
  model.traverse((node) => {
    if (node instanceof SkinnedMesh) meshes.push(node);
  });
  return meshes;
}
