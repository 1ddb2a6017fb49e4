import type { Object3D } from 'three';

/**
 * Brings a model, its parents and all below it up to date. `updateWorldMatrix` alone would leave a skinned mesh's bind
 * matrix stale, and a model that has moved since would be transformed twice.
 */
export function refreshWorldMatrices(model: Object3D): void {
  model.parent?.updateWorldMatrix(true, false);
  model.updateMatrixWorld(true);
}
