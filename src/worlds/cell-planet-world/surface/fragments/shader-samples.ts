import { type Material, Mesh, type Object3D } from 'three';
import { copyMaterial, fractureMeshNative } from '../../../../engine/library';
import { createBurst } from './bursts';

/** Materials of the same form share a program. */
function formOf(material: Material): string {
  const maps = Object.entries(material).filter(([name, value]) => /map$/i.test(name) && value);
  const isFaceted = 'flatShading' in material && material.flatShading;
  const { type, side, vertexColors, transparent } = material;
  return [
    type,
    side,
    vertexColors,
    transparent,
    isFaceted,
    material.customProgramCacheKey(),
    ...maps.map(([name]) => name),
  ].join();
}

/**
 * For the warm-up: a burst, and every form of material that these models wear as a piece wears it, without instancing,
 * solid and fading. The models stay as they are, but their seams are known from now on.
 */
export function fragmentSamples(models: readonly Object3D[]): Object3D[] {
  const samples = new Map<string, Mesh>();
  for (const { geometry, materials } of models.flatMap((model) => fractureMeshNative(model, { maxPieces: 1 }).parts)) {
    for (const source of materials) {
      for (const transparent of [source.transparent, true]) {
        const material = Object.assign(copyMaterial({ source }), { transparent });
        const form = formOf(material);
        if (!samples.has(form)) samples.set(form, Object.assign(new Mesh(geometry, material), { receiveShadow: true }));
      }
    }
  }
  return [...samples.values(), createBurst().ring];
}
