/*
 * Writes a live actor down as a record from which it can be rebuilt. The caller supplies its
 * identity and recipe; pose, bounds, body, model and render data come from the capture helpers,
 * and the listed fields are copied as plain data. Whatever the actor lacks becomes null or an
 * empty list.
 */
import type { Object3D } from 'three';
import type { GameEntity } from '../../contracts/game-entity';
import type { CapturedActor } from '../../contracts/original-world';
import type { PlainData, PlainRecord, SourceRecipe } from '../../contracts/structure-blueprint';
import { captureBody, captureBounds } from './captured-body';
import { capturePose, captureRender } from './captured-render';
import { classNameOf } from './class-name';
import { captureModel, type PieceModel } from './model-graph';
import { toPlainData } from './plain-data';
import type { SourceCatalogue } from './source-catalogue';

/** What a rebuilt actor goes on from. */
const ACTOR_KEYS = [
  'alive',
  'falling',
  'rock',
  'h',
  'species',
  'hp',
  'hitR',
  'radius',
  'type',
  'climate',
  'yaw',
  'patrol',
  'phase',
  'orbitRadius',
  'centre',
  'route',
  'routeIndex',
  'speed',
  'cool',
  'spec',
  'role',
  'size',
  'name',
  'floating',
  'sinking',
] as const;

/** What some actors have beside the fields of all entities. */
type ActorParts = GameEntity & {
  /**
   * May be incomplete: it is captured only if it has `parts`, which is what the cast below rests
   * on.
   */
  model?: Partial<PieceModel>;
  /** Meshes that are drawn for the actor elsewhere. */
  renderParts?: readonly Object3D[];
};

interface ActorIdentity {
  sourceId: string;
  kind: string;
  recipe: SourceRecipe | null;
}

export function captureActor(
  actor: ActorParts,
  { sourceId, kind, recipe }: ActorIdentity,
  catalogue: SourceCatalogue,
): CapturedActor {
  const { body, model, renderParts } = actor;
  // `g` wins over `m`. With neither, the pose is null and nothing is captured for render, but the
  // bounds are still worked out from the body.
  const root = actor.g ?? actor.m;
  return {
    schema: 1,
    sourceId,
    kind,
    constructor: classNameOf(actor),
    sourcePose: root ? capturePose(root) : null,
    properties: captureFields(actor, ACTOR_KEYS),
    bounds: captureBounds(body, root),
    body: body ? captureBody(body) : null,
    model: model?.parts ? captureModel(model as PieceModel, catalogue) : null,
    render: root ? captureRender(root, catalogue, renderParts) : [],
    recipe,
  };
}

/** The named fields that an object has and that can be written down. */
export function captureFields(object: object, names: readonly string[]): PlainRecord {
  const fields: Record<string, PlainData> = {};
  for (const name of names) {
    // Only the object's own fields count, so getters and defaults on its class are passed over. A
    // field without a plain form is left out altogether, while a 0 or false that comes back is
    // kept.
    const value = Object.hasOwn(object, name) ? toPlainData((object as Record<string, unknown>)[name]) : undefined;
    if (value !== undefined) fields[name] = value;
  }
  return fields;
}
