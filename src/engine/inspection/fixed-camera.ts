import { Vector3 } from 'three';
import type { Triple } from '../../math/vectors';
import type { FixedCamera } from '../contracts/worlds/further-world';

/** Either point missing: no fixed camera. */
export function fixedCamera(position: Triple | null, target: Triple | null): FixedCamera | null {
  return position && target ? { position: new Vector3(...position), target: new Vector3(...target) } : null;
}
