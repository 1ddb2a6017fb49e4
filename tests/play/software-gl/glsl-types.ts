/**
 * Describes each GLSL type by the count of numbers it holds and by where its members lie among
 * them. Scalars, vectors and matrices are set up once when the module loads, and a lookup by name
 * tries them before records and samplers. Lists and records are built on demand by adding up the
 * sizes of their parts, without padding.
 */
export interface GlslType {
  readonly name: string;
  /** What its numbers are; 'record' for structures, 'list' for arrays. */
  readonly of: 'float' | 'int' | 'uint' | 'bool' | 'sampler' | 'record' | 'list' | 'void';
  /** How many numbers it holds. */
  readonly size: number;
  /** Of a matrix; its numbers go column by column. */
  readonly columns?: number;
  readonly fields?: ReadonlyMap<string, { readonly type: GlslType; readonly at: number }>;
  readonly element?: GlslType;
}

const SAMPLER = /^[iu]?sampler\w+$/;

export const builtInTypes = new Map<string, GlslType>([['void', { name: 'void', of: 'void', size: 0 }]]);
for (const [of, vector] of [
  ['float', 'vec'],
  ['int', 'ivec'],
  ['uint', 'uvec'],
  ['bool', 'bvec'],
] as const) {
  builtInTypes.set(of, { name: of, of, size: 1 });
  for (const size of [2, 3, 4]) builtInTypes.set(`${vector}${size}`, { name: `${vector}${size}`, of, size });
}
for (const columns of [2, 3, 4]) {
  for (const rows of [2, 3, 4]) {
    // Columns come first: `mat2x3` has two columns of three rows, thus 6 numbers.
    const name = columns === rows ? `mat${columns}` : `mat${columns}x${rows}`;
    builtInTypes.set(name, { name, of: 'float', size: columns * rows, columns });
  }
}

export const typeNamed = (name: string, records: ReadonlyMap<string, GlslType>): GlslType | undefined =>
  builtInTypes.get(name) ?? records.get(name) ?? (SAMPLER.test(name) ? { name, of: 'sampler', size: 1 } : undefined);

export const listOf = (element: GlslType, length: number): GlslType => ({
  name: `${element.name}[${length}]`,
  of: 'list',
  size: element.size * length,
  element,
});

/**
 * A size of 1 gives the scalar itself, for there is no `vec1`. Only the four kinds with a prefix
 * can be longer.
 */
export const vectorOf = (of: GlslType['of'], size: number): GlslType => {
  const prefix = { float: 'vec', int: 'ivec', uint: 'uvec', bool: 'bvec' }[of as 'float'];
  return builtInTypes.get(size === 1 ? of : `${prefix}${size}`)!;
};

export function recordOf(name: string, members: readonly { name: string; type: GlslType }[]): GlslType {
  const fields = new Map<string, { type: GlslType; at: number }>();
  let size = 0;
  for (const { name: field, type } of members) {
    // With `vec3 a; float b;` the fields lie at 0 and 3, and the record holds 4 numbers.
    fields.set(field, { type, at: size });
    size += type.size;
  }
  return { name, of: 'record', size, fields };
}

export const matrixOf = (columns: number, rows: number): GlslType =>
  columns === 1
    ? vectorOf('float', rows)
    : builtInTypes.get(columns === rows ? `mat${columns}` : `mat${columns}x${rows}`)!;
