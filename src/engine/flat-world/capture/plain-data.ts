import type { PlainData } from '../../contracts/structure-blueprint';

/** Vectors, rotations and colours of the drawing library, known by the marks that it gives them itself. */
interface NumberTuple {
  isVector2?: true;
  isVector3?: true;
  isVector4?: true;
  isQuaternion?: true;
  isColor?: true;
  toArray(): number[];
}

export function isPlainRecord(value: object): value is Record<string, unknown> {
  const prototype = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}

function isNumberTuple(value: object): value is NumberTuple {
  const { isVector2, isVector3, isVector4, isQuaternion, isColor } = value as NumberTuple;
  return (isVector2 || isVector3 || isVector4 || isQuaternion || isColor) === true;
}

/** A copy of plain data. Throws for anything that could not be written down and read again. */
export function strictPlainData<T>(value: T): T {
  return copyStrictly(value) as T;
}

function copyStrictly(value: unknown): unknown {
  if (value === null || typeof value === 'string' || typeof value === 'boolean') return value;
  if (typeof value === 'number' && Number.isFinite(value)) return value;
  if (Array.isArray(value)) return Array.from(value, copyStrictly);
  if (typeof value === 'object' && isPlainRecord(value)) {
    const present = Object.entries(value).filter(([, member]) => member !== undefined);
    return Object.fromEntries(present.map(([name, member]) => [name, copyStrictly(member)]));
  }
  throw new Error('Structure blueprint requires finite plain data');
}

/** What can be told of a live value; undefined for functions and for objects of some class. Never throws. */
export function toPlainData(value: unknown): PlainData | undefined {
  return copyLeniently(value, []);
}

function copyLeniently(value: unknown, within: readonly object[]): PlainData | undefined {
  if (value === null || typeof value === 'string' || typeof value === 'boolean') return value;
  if (typeof value === 'number') return Number.isFinite(value) ? value : null;
  // A record that holds itself has no end.
  if (typeof value !== 'object' || within.includes(value)) return undefined;
  const inside = [...within, value];
  const copyMember = (member: unknown): PlainData => copyLeniently(member, inside) ?? null;
  if (Array.isArray(value)) return Array.from(value, copyMember);
  if (ArrayBuffer.isView(value)) return value instanceof DataView ? undefined : Array.from(value as never, copyMember);
  if (isNumberTuple(value)) return value.toArray().map(copyMember);
  if (!isPlainRecord(value)) return undefined;
  const members = Object.entries(value).map(([name, member]) => [name, copyLeniently(member, inside)] as const);
  return Object.fromEntries(members.filter((entry): entry is [string, PlainData] => entry[1] !== undefined));
}

/** Seals data to its deepest level. What is frozen already is taken to be frozen as a whole. */
export function freezeDeep<T>(value: T): T {
  if (typeof value !== 'object' || value === null || Object.isFrozen(value)) return value;
  for (const member of Object.values(value)) freezeDeep(member);
  return Object.freeze(value);
}

/** The named fields that a record has, in the order of the names. */
export function pickFields<T extends object, K extends keyof T>(source: T, names: readonly K[]): Partial<Pick<T, K>> {
  const picked: Partial<Pick<T, K>> = {};
  for (const name of names) if (source[name] !== undefined) picked[name] = source[name];
  return picked;
}
