import type { Material } from 'three';

/**
 * Says that a patched or hand-written shader is right for instances too: it reads `instanceMatrix` wherever it reads
 * the model's matrices, or reads neither. Without this its meshes are drawn one by one.
 */
export function allowBatching<Kind extends Material>(material: Kind): Kind {
  material.userData.batchable = true;
  return material;
}
