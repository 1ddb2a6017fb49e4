import type { FactoryGroup } from '../../contracts/original-world';
import type { PlainData, SourceRecipe } from '../../contracts/structure-blueprint';
import type { FactoryRecord } from '../../contracts/structure-context';
import { toPlainData } from './plain-data';

/** Fields that lead out of what was built and into the world round it. */
const WAYS_OUT: ReadonlySet<string> = new Set([
  'ctx',
  'world',
  'physics',
  'scene',
  'body',
  'g',
  'm',
  'root',
  'model',
  'manager',
  'parent',
  'host',
  'gameEntity',
  'sharedView',
]);
/** How deep objects are looked into; an entity may lie one step deeper. */
const DEEPEST = 3;

/**
 * Finds the entities in what each builder returned, by their place in it: whoever calls the builder again finds the same
 * ones there. Writes the recipe of each into `recipes`; the last call that knows an entity counts.
 */
export function traceFactories(
  records: readonly FactoryRecord[],
  idOf: ReadonlyMap<object, string>,
  recipes: Map<object, SourceRecipe>,
): FactoryGroup[] {
  return records.map(({ factory, args, result }, index) => {
    const group = { groupId: `source-factory-${index}`, factory, args: toPlainData(args) as PlainData };
    const roles: Record<string, string> = {};
    const visited = new Set<object>();
    const visit = (value: unknown, role: string, depth: number): void => {
      if (typeof value !== 'object' || value === null) return;
      const id = idOf.get(value);
      if (id !== undefined) {
        roles[role] = id;
        recipes.set(value, { ...group, role });
      }
      if (depth > DEEPEST || visited.has(value)) return;
      visited.add(value);
      for (const [name, member] of Object.entries(value)) {
        if (Array.isArray(value) || !WAYS_OUT.has(name)) visit(member, `${role}.${name}`, depth + 1);
      }
    };
    visit(result, 'self', 0);
    return { ...group, roles };
  });
}
