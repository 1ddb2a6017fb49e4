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
  if (typeof value === 'object' && isPlainRecord(value)) return copyMembers(value, copyStrictly);
  throw new Error('Structure blueprint requires finite plain data');
}

/** What can be told of a live value; undefined for functions and for objects of some class. Never throws. */
export function toPlainData(value: unknown): PlainData | undefined {
  return copyLeniently(value, []);
}

/** `within` are the lists and records round the value: one that holds itself has no end. */
function copyLeniently(value: unknown, within: object[]): PlainData | undefined {
  if (value === null || typeof value === 'string' || typeof value === 'boolean') return value;
  if (typeof value === 'number') return Number.isFinite(value) ? value : null;
  if (typeof value !== 'object' || within.includes(value)) return undefined;
  within.push(value);
  const copy = copyObject(value, within);
  within.pop();
  return copy;
}

function copyObject(value: object, within: object[]): PlainData | undefined {
  const copyElement = (element: unknown): PlainData => copyLeniently(element, within) ?? null;
  if (Array.isArray(value)) return Array.from(value, copyElement);
  if (ArrayBuffer.isView(value)) return value instanceof DataView ? undefined : Array.from(value as never, copyElement);
  if (isNumberTuple(value)) return value.toArray().map(copyElement);
  return isPlainRecord(value) ? copyMembers(value, (member) => copyLeniently(member, within)) : undefined;
}

/** A record of what a copier makes of each member, without those that have no value. */
export function copyMembers<T>(
  record: Readonly<Record<string, unknown>>,
  copy: (member: unknown) => T | undefined,
): Record<string, T> {
  const copies: Record<string, T> = {};
  for (const name of Object.keys(record)) {
    const member = record[name] === undefined ? undefined : copy(record[name]);
    if (member !== undefined) copies[name] = member;
  }
  return copies;
}

/** Seals data to its deepest level. What is frozen already is taken to be frozen as a whole. */
export function freezeDeep<T>(value: T): T {
  if (typeof value !== 'object' || value === null || Object.isFrozen(value)) return value;
  if (Array.isArray(value)) for (const element of value) freezeDeep(element);
  else for (const name in value) freezeDeep(value[name]);
  return Object.freeze(value);
}

/** The named fields that a record has, in the order of the names. */
export function pickFields<T extends object, K extends keyof T>(source: T, names: readonly K[]): Partial<Pick<T, K>> {
  const picked: Partial<Pick<T, K>> = {};
  for (const name of names) if (source[name] !== undefined) picked[name] = source[name];
  return picked;
}
