import { BufferAttribute, BufferGeometry, Mesh, type Object3D } from 'three';
import { copyMaterial } from '../../../../engine/library';
import { meshesUnder } from '../../../../models/kit/meshes-under';
import { createBurst } from './bursts';
import { readyToFade } from './native-fragment';

/** What every piece has, whatever it broke off. */
const PIECE = new BufferGeometry();
for (const [name, size] of [
  ['position', 3] as const,
  ['normal', 3] as const,
  ['uv', 2] as const,
  ['color', 3] as const,
]) {
  PIECE.setAttribute(name, new BufferAttribute(new Float32Array(3 * size), size));
}

/** For the warm-up: a burst, and whatever these models wear as a piece wears it, be it solid or fading. */
export function fragmentSamples(models: readonly Object3D[]): Object3D[] {
  const worn = new Set(models.flatMap(meshesUnder).flatMap(({ material }) => material));
  const pieces = [...worn].map((source) => {
    const material = Object.assign(readyToFade(copyMaterial({ source })), { transparent: true });
    return Object.assign(new Mesh(PIECE, material), { receiveShadow: true });
  });
  return [...pieces, createBurst().ring];
}
