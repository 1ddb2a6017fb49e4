import type { Mesh } from 'three';
import type { HeightAt } from '../../../engine/contracts/ground-queries';
import { type SupportGap, smallestGap } from '../../../models/kit/mesh-vertices';

export function supportGap(meshes: readonly Mesh[], height: HeightAt): SupportGap {
  return smallestGap(meshes, ({ x, y, z }) => y - height(x, z));
}

export function lowestPointY(mesh: Mesh): number {
  return smallestGap([mesh], ({ y }) => y).minGap;
}
