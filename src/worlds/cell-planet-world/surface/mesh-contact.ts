import type { Mesh, Vector3 } from 'three';
import { firstMeshHit, MeshHit } from '../../../engine/library';
import type { TargetContact } from './shot-target';

const TWO_SIDED = { twoSided: true };
const hit = new MeshHit();

/** The first crossing with any of the meshes, from either side. A miss allocates nothing. */
export function meshContact(meshes: readonly Mesh[], from: Vector3, to: Vector3, part: string): TargetContact | null {
  const mesh = firstMeshHit(meshes, from, to, hit, TWO_SIDED);
  return mesh ? { point: hit.point.clone(), fraction: hit.fraction, part, mesh, weak: false } : null;
}
