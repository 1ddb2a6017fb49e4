import type { GameEntity } from '../../../engine/contracts/game-entity';
import type { CapturedStructure, FactoryGroup } from '../../../engine/contracts/original-world';

interface Compartmented {
  compartments?: readonly { flood: number }[];
}

/** What a rebuilt structure goes on from, where it has such a field. */
const CARRIED_OVER = ['phase', 'countdown', 'flightAge', 'cool', 'floating', 'sinking'] as const;

/** Finds each captured id's entity in what the builder has answered this time. */
export function resolveRoles(
  { groupId, roles }: FactoryGroup,
  result: object,
  registered: ReadonlySet<GameEntity>,
): Map<string, GameEntity> {
  const entities = new Map<string, GameEntity>();
  for (const [path, sourceId] of Object.entries(roles)) {
    const entity = follow(result, path) as GameEntity;
    if (!registered.has(entity)) {
      throw new Error(`Native result role does not resolve to its actual registered entity: ${groupId}/${path}`);
    }
    if ((entities.get(sourceId) ?? entity) !== entity) throw new Error(`Conflicting source role aliases: ${sourceId}`);
    entities.set(sourceId, entity);
  }
  return entities;
}

/** Holds a rebuilt structure against its capture, and gives it the state that it had. */
export function matchCapture(entity: GameEntity & Compartmented, captured: CapturedStructure): void {
  const { sourceId, kind, sourceState } = captured;
  if (entity.kind !== kind) throw new Error(`Native source kind differs: ${sourceId}`);
  const partCount = captured.hydration === 'parts' ? captured.parts.length : captured.partCount;
  if (entity.parts?.size !== partCount) throw new Error(`Native source part count differs: ${sourceId}`);
  for (const field of CARRIED_OVER) {
    if (field in sourceState && field in entity) Object.assign(entity, { [field]: sourceState[field] });
  }
  const { compartments } = sourceState as Compartmented;
  if (!compartments || !entity.compartments) return;
  if (compartments.length !== entity.compartments.length) throw new Error('Native ship compartment count differs');
  for (const [index, compartment] of entity.compartments.entries()) compartment.flood = compartments[index]!.flood;
}

/** A path is "self", or names and list indices joined by points. */
function follow(result: object, path: string): unknown {
  const steps = path.split('.');
  let found: unknown = result;
  for (const step of steps[0] === 'self' ? steps.slice(1) : steps) {
    found = typeof found === 'object' && found !== null ? Reflect.get(found, step) : undefined;
  }
  return found;
}
