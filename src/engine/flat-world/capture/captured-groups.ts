/*
 * Writes named groups of live objects down as plain data in which known entities stand as `{
 * sourceId }`. captureGroups leaves out groups that are null or undefined and passes the rest to
 * captureGroup, which tests each field, and the elements of each array, against `idOf`.
 */
import type { PlainData, PlainRecord } from '../../contracts/structure-blueprint';
import { toPlainData } from './plain-data';

/** What is kept of a group beside its entities. */
const GROUP_KEYS: ReadonlySet<string> = new Set(['site', 'phase', 'countdown', 'time', 'travel', 'length', 'id']);

/** Which entities belong together, by the names that their group gives them. */
export function captureGroups(
  groups: Readonly<Record<string, object | null | undefined>>,
  idOf: ReadonlyMap<object, string>,
): PlainRecord {
  const captured: Record<string, PlainRecord> = {};
  for (const [name, group] of Object.entries(groups)) if (group) captured[name] = captureGroup(group, idOf);
  return captured;
}

function captureGroup(group: object, idOf: ReadonlyMap<object, string>): PlainRecord {
  const reference = (value: unknown): PlainRecord | undefined => {
    const sourceId = idOf.get(value as object);
    return sourceId === undefined ? undefined : { sourceId };
  };
  const members: Record<string, PlainData> = {};
  for (const [name, value] of Object.entries(group)) {
    // One known entity makes the whole array a list of entities. Its other elements go through
    // toPlainData, and those that yield undefined are dropped, so later elements may move up. An
    // array without entities is kept only under a name in GROUP_KEYS.
    const hasEntities = Array.isArray(value) && value.some((element) => idOf.has(element));
    const member = hasEntities
      ? value.map((element) => reference(element) ?? toPlainData(element)).filter((element) => element !== undefined)
      : (reference(value) ?? (GROUP_KEYS.has(name) ? toPlainData(value) : undefined));
    if (member !== undefined) members[name] = member;
  }
  return members;
}
