/*
 * Builds JavaScript source for GLSL arithmetic number by number, so that vectors and matrices are
 * rows of separate terms. Each operation takes and returns a `Value` of such strings, while the
 * statements it needs first gather in `out` through `emit`. A term still to be reckoned starts
 * with a bracket or `R.`; names, numbers and memory places stand bare, and `hold` tells them apart
 * by that start alone.
 */
import { type GlslType, listOf, matrixOf, typeNamed, vectorOf } from './glsl-types';

/** What a name or a term stands for: a JavaScript term for each of its numbers; for a list, its memory and its place there. */
export interface Value {
  readonly type: GlslType;
  readonly parts: readonly string[];
}

export const [FLOAT, INT, BOOL] = ['float', 'int', 'bool'].map((name) => typeNamed(name, new Map())!) as [
  GlslType,
  GlslType,
  GlslType,
];

/**
 * Takes digits and dots alone: `2.5` passes, `-1` and `1e5` don't.
 */
export const isNumber = (part: string): boolean => /^[\d.]+$/.test(part);

/** Writes JavaScript that reckons with single numbers. */
export class NumberWriter {
  private out: string[] = [];
  private names = 0;

  /** A name that nothing else has. */
  fresh(name = 't'): string {
    return `${name}_${this.names++}`;
  }

  get text(): string {
    return this.out.join('\n');
  }

  emit(line: string): void {
    this.out.push(line);
  }

  /** What is written meanwhile. */
  capture<Result>(write: () => Result): [text: string, result: Result] {
    // The outer lines wait in a local, so captures may nest; `names` counts on, so names from
    // inside can't clash with those outside.
    const before = this.out;
    this.out = [];
    const result = write();
    const text = this.out.join('\n');
    this.out = before;
    return [text, result];
  }

  /** A term that may be written more than once. */
  hold(part: string): string {
    // Bare terms cost nothing to repeat and come back as they are. Anything else goes into a
    // constant at this point of the written code and is reckoned once.
    if (!part.startsWith('(') && !part.startsWith('R.')) return part;
    const name = this.fresh();
    this.emit(`const ${name}=${part};`);
    return name;
  }

  /**
   * The brackets make `hold` take a constant even of a bare name, which fixes its value now,
   * whatever is put into that name later.
   */
  copy(part: string): string {
    return this.hold(`(${part})`);
  }

  store(target: Value, { type, parts }: Value): void {
    if (target.type.of === 'list') {
      const [memory, at] = target.parts;
      const [from, start] = parts;
      this.emit(`for(let n=0;n<${type.size};n++)${memory}[${at}+n]=${from}[${start}+n];`);
      return;
    }
    // `v=v.yx` would become `x=y;y=x;` and lose the old x, so with several parts each one but a
    // plain number is copied before the first is written.
    const held = parts.length > 1 ? parts.map((part) => (isNumber(part) ? part : this.copy(part))) : parts;
    target.parts.forEach((part, index) => {
      if (part.startsWith('(')) throw new Error(`GLSL: nothing can be put into ${part}`);
      this.emit(`${part}=${held[index]};`);
    });
  }

  reckon(sign: string, left: Value, right: Value): Value {
    if (sign === '==' || sign === '!=') {
      const same = left.parts.map((part, index) => `${part}===${right.parts[index]}`).join('&&');
      return { type: BOOL, parts: [sign === '==' ? `(${same})` : `(!(${same}))`] };
    }
    if (sign === '^^') return { type: BOOL, parts: [`(${left.parts[0]}!==${right.parts[0]})`] };
    if (/[<>]=?$/.test(sign) && sign.length < 3 && !/<<|>>/.test(sign)) {
      return { type: BOOL, parts: [`(${left.parts[0]}${sign}${right.parts[0]})`] };
    }
    if (sign === '*' && (left.type.columns || right.type.columns) && left.type.size > 1 && right.type.size > 1) {
      return this.multiply(left, right);
    }
    // The wider side gives the type. A single number is held and then repeated, so `2.0*v` with a
    // vec3 becomes three products.
    const type = left.type.size >= right.type.size ? left.type : right.type;
    const [a, b] = [left, right].map(({ parts }) =>
      parts.length === 1 && type.size > 1 ? Array(type.size).fill(this.hold(parts[0]!)) : parts,
    ) as [string[], string[]];
    return { type, parts: a.map((part, index) => this.single(sign, type, part, b[index]!)) };
  }

  private single(sign: string, { of }: GlslType, a: string, b: string): string {
    if (of === 'float') return `(${a}${sign}${b})`;
    // Whole numbers wrap at 32 bits: `Math.imul` keeps low bits that a float product would lose,
    // `|0` cuts 7/2 to 3, and `>>>0` turns 0-1 into 4294967295. A uint needs `>>>`, or
    // 4294967295>>1 would come out as 4294967295 again.
    const term = sign === '*' ? `Math.imul(${a},${b})` : `${a}${of === 'uint' && sign === '>>' ? '>>>' : sign}${b}`;
    return of === 'uint' ? `((${term})>>>0)` : `((${term})|0)`;
  }

  /** A matrix with a matrix or a vector, from either side. */
  private multiply(left: Value, right: Value): Value {
    const a = left.parts.map((part) => this.hold(part));
    const b = right.parts.map((part) => this.hold(part));
    const { columns = 1 } = right.type;
    // A vector on the left lies down.
    const [inner, rows] = left.type.columns ? [left.type.columns, a.length / left.type.columns] : [a.length, 1];
    // Parts run column by column. For a mat3 and a vec3, part 1 is
    // `a[1]*b[0]+a[4]*b[1]+a[7]*b[2]`, from the second row.
    const parts = Array.from({ length: columns * rows }, (_, index) => {
      const [column, row] = [Math.floor(index / rows), index % rows];
      return `(${Array.from({ length: inner }, (_, at) => `${a[at * rows + row]}*${b[column * inner + at]}`).join('+')})`;
    });
    return { type: left.type.columns ? matrixOf(columns, rows) : vectorOf('float', columns), parts };
  }

  element({ type, parts }: Value, index: string): Value {
    const { element, columns, size } = type;
    if (element) {
      const [memory, start] = parts as [string, string];
      // With both known, the place is reckoned here: start 4, index 2 and elements of 3 numbers
      // give 10. Otherwise it is copied, so that a later change of the index doesn't move it.
      const isFixed = isNumber(index) && isNumber(start);
      const at = isFixed
        ? String(Number(start) + Number(index) * element.size)
        : this.copy(`${start}+${index}*${element.size}`);
      return this.inMemory(element, memory, at);
    }
    const rows = columns ? size / columns : 1;
    const kind = columns ? vectorOf('float', rows) : vectorOf(type.of, 1);
    if (isNumber(index)) return { type: kind, parts: parts.slice(Number(index) * rows, (Number(index) + 1) * rows) };
    // An index known only at run time picks from an array of all parts. That gives a bracketed
    // term, which `store` refuses as a target.
    const place = this.hold(index);
    return { type: kind, parts: Array.from({ length: rows }, (_, row) => `([${parts}][${place}*${rows}+${row}])`) };
  }

  inMemory(type: GlslType, memory: string, at: string): Value {
    if (type.of === 'list') return { type, parts: [memory, at] };
    const parts = Array.from({ length: type.size }, (_, index) =>
      isNumber(at) ? `${memory}[${Number(at) + index}]` : `${memory}[${at}+${index}]`,
    );
    return { type, parts: type.of === 'bool' ? parts.map((part) => `(${part}!==0)`) : parts };
  }

  /** What a type makes of other values. */
  construct(type: GlslType, values: readonly Value[]): Value {
    const all = values.flatMap(({ parts }) => parts);
    if (type.of === 'list') {
      const name = this.fresh();
      this.emit(`const ${name}=[${all}];`);
      return { type: listOf(type.element!, values.length), parts: [name, '0'] };
    }
    if (type.of === 'record') return { type, parts: all };
    const [{ type: first }] = values as [Value];
    const converted = values.flatMap((value) => value.parts.map((part) => convert(part, value.type.of, type.of)));
    const { columns, size } = type;
    if (columns) {
      if (values.length > 1) return { type, parts: converted };
      const held = converted.map((part) => this.hold(part));
      const rows = size / columns;
      const given = first.columns ? first.size / first.columns : 0;
      // One number fills the diagonal: mat2(3.0) is 3, 0, 0, 3. A matrix gives the parts that both
      // have and the identity gives the rest: in mat4(mat3) part 15 is 1 and part 3 is 0.
      const parts = Array.from({ length: size }, (_, index) => {
        const [column, row] = [Math.floor(index / rows), index % rows];
        if (!given) return column === row ? held[0]! : '0';
        return column < first.columns! && row < given ? held[column * given + row]! : column === row ? '1' : '0';
      });
      return { type, parts };
    }
    if (converted.length === 1 && size > 1) return { type, parts: Array(size).fill(this.hold(converted[0]!)) };
    return { type, parts: converted.slice(0, size) };
  }
}

function convert(part: string, from: GlslType['of'], to: GlslType['of']): string {
  if (from === to) return part;
  if (to === 'bool') return `(${part}!==0)`;
  if (from === 'bool') return `(${part}?1:0)`;
  if (to === 'float' || isNumber(part)) return part;
  // Rounds toward zero, -2.7 to -2; for uint a negative number then wraps, -1 to 4294967295.
  return to === 'uint' ? `(Math.trunc(${part})>>>0)` : `(Math.trunc(${part}))`;
}
