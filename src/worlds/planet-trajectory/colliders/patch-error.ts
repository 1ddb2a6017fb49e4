import { type FieldPoint, sampleField } from '../../../engine/library';
import { nodeHeight, type RadialHeights, type TerrainPatch } from '../ground/terrain-patch';
import { PatchShape } from './patch-shape';

/** `sampleField` refuses a field's far edge, m. */
const INSIDE_EDGE = 1e-9;

const coarse: FieldPoint = { z: 0, nx: 0, ny: 0, nz: 1 };

/**
 * How far a patch's triangles lie from the ground, at most, at the nodes of a grid of `fineStep`; m. The search ends at
 * the first error over the budget.
 */
export function patchError(ground: RadialHeights, patch: TerrainPatch, fineStep: number, budget: number): number {
  const { half, basis } = patch;
  const field = new PatchShape(patch.data, { elementSize: patch.step });
  const segments = Math.ceil((2 * half) / fineStep);
  const step = (2 * half) / segments;
  const edge = 2 * half - INSIDE_EDGE;
  let largest = 0;
  for (let i = 0; i <= segments; i++) {
    for (let j = 0; j <= segments; j++) {
      sampleField(field, Math.min(i * step, edge), Math.min(j * step, edge), coarse);
      const exact = nodeHeight(ground, basis, i * step - half, j * step - half, coarse.z);
      largest = Math.max(largest, Math.abs(exact - coarse.z));
      if (largest > budget) return largest;
    }
  }
  return largest;
}
