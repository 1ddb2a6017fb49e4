/*
 * Captures a whole structure: its blueprint, the box that it fills, chosen fields of its state and
 * its body. captureStructure takes the blueprint first, because the shape records in it are handed
 * on to captureBody, which uses them instead of describing the same shapes again.
 */
import type { Shape } from 'cannon-es';
import type { CapturedStructure } from '../../contracts/original-world';
import type { CapturedShape, SourceRecipe } from '../../contracts/structure-blueprint';
import type { DestructibleStructure } from '../../structures/model/destructible-structure';
import { captureFields } from './captured-actor';
import { captureBody, captureBounds } from './captured-body';
import type { SourceCatalogue } from './source-catalogue';
import { captureStructureBlueprint } from './structure-blueprint';

/** What a structure built by its own builder goes on from. */
const STRUCTURE_STATE_KEYS = [
  'phase',
  'countdown',
  'flightAge',
  'floating',
  'sinking',
  'compartments',
  'hp',
  'hpMax',
  'core',
  'stages',
  'engines',
  'burnTime',
  'heatTime',
  'detonated',
  'cool',
  'time',
  'age',
] as const;

export function captureStructure(
  structure: DestructibleStructure,
  sourceId: string,
  recipe: SourceRecipe | null,
  catalogue: SourceCatalogue,
): CapturedStructure {
  const { parts, body, g } = structure;
  const blueprint = captureStructureBlueprint(structure, { sourceId, geometryRef: catalogue.geometryRef, recipe });
  // The parts' shapes are the body's: once is enough.
  const shapes = new Map<Shape, CapturedShape>();
  // A blueprint that is not hydrated from parts may still carry them in partBlueprint. With
  // neither, the list is empty and captureBody describes every shape itself.
  const captured = blueprint.hydration === 'parts' ? blueprint.parts : (blueprint.partBlueprint?.parts ?? []);
  // The map is keyed by the live shape object, since captureBody looks shapes up by identity. A
  // part that is gone or has no collider is passed over.
  for (const { id, shape } of captured) {
    const live = parts.get(id)?.shape;
    if (live && shape) shapes.set(live, shape);
  }
  return {
    ...blueprint,
    bounds: captureBounds(body, g),
    sourceState: captureFields(structure, STRUCTURE_STATE_KEYS),
    body: captureBody(body, shapes),
  };
}
