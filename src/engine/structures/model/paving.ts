import { Vector3 } from 'three';
import { groundOf } from '../../ground-frame/ground-of';
import type { DestructibleStructure } from './destructible-structure';
import { shatterSlab } from './part-release';
import type { StructurePart } from './structure-part';

/** A slab bridges no deeper a hollow than this, m. */
const DEEPEST_HOLLOW = 0.45;
/** Where its underside is sounded, in shares of its sides. */
const PROBES = [-0.45, -0.22, 0, 0.22, 0.45];

const probe = new Vector3();

/** Slabs of tarmac are too flat to be hit: they break when the ground under them is gone. */
export function breakUnderminedPaving(structure: DestructibleStructure): void {
  const { parts } = structure;
  const standing = parts.size;
  for (const part of parts.values()) {
    if (part.tag === 'tarmac' && isUndermined(structure, part)) shatterSlab(structure, part);
  }
  if (parts.size < standing) structure.settle();
}

function isUndermined({ ctx }: DestructibleStructure, { m }: StructurePart): boolean {
  const ground = groundOf(ctx);
  return PROBES.some((x) =>
    PROBES.some((z) => ground.altitude(probe.set(x, -0.5, z).applyMatrix4(m.matrixWorld)) > DEEPEST_HOLLOW),
  );
}
