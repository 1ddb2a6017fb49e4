import type { Object3D } from 'three';
import type { Fracture, FractureOptions, FractureRecord } from './fracture-options';

/**
 * Breaks a hollow thing. A fracture parts a model only at its seams, which would leave a skin whole: so each of the
 * `skins` is torn up by itself, before the rest goes.
 */
export function burstApart(
  effects: { readonly fracture: Fracture },
  model: Object3D,
  skins: readonly Object3D[],
  options: FractureOptions,
): FractureRecord {
  const records = [...skins, model].map((part) => effects.fracture(part, { ...options, hollow: true }));
  const total = (of: 'count' | 'physical' | 'sourceTriangles') => records.reduce((sum, record) => sum + record[of], 0);
  return {
    ...records[0]!,
    count: total('count'),
    physical: total('physical'),
    sourceTriangles: total('sourceTriangles'),
  };
}
