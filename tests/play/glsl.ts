/*
 * Runs GLSL source on the CPU, for one vertex or pixel per run. The text first goes through a
 * preprocessor that resolves includes, macros and conditions and leaves one flat list of tokens.
 * `Parser` then reads these by recursive descent and turns them straight into closures, so no
 * syntax tree is kept. The closures share a single `globals` object, while each call of a shader's
 * own function gets a fresh frame for its parameters and locals. `GlslProgram` does all the
 * reading in its constructor; each `run` then fills in the inputs, carries out the global
 * declarations and calls `main`.
 */
import { DataTexture, DataUtils, HalfFloatType, RepeatWrapping, ShaderChunk, type Texture } from 'three';

/** A truth is 1 or 0, a vector a list of numbers, a matrix a list of its columns. */
export type Value = number | Value[] | Members | Texture | null;
interface Members {
  [name: string]: Value;
}
/** Values by the names of their variables. */
export type Frame = Record<string, Value>;

type Read = (frame: Frame) => Value;
/**
 * Why a statement ended early. Undefined means that the next statement follows.
 */
type Flow = 'break' | 'continue' | 'return' | 'discard' | undefined;
type Run = (frame: Frame) => Flow;

/** An expression, and how its value is changed where that is possible. */
interface Term {
  read: Read;
  /**
   * Absent for what can't be assigned to, such as the result of a sum or a call; `expression`
   * refuses to put a value there.
   */
  write?(frame: Frame, value: Value): void;
}

interface Routine {
  /**
   * In the order of the arguments, which are matched by position. `isOut` holds for `inout` as
   * well.
   */
  readonly params: { readonly name: string; readonly isOut: boolean }[];
  readonly body: Run;
}

/**
 * The order of the alternatives matters: numbers come before names and two-character operators
 * before single characters, so `a<=1.5` gives `a`, `<=`, `1.5`. White space matches outside the
 * group, which leaves its token undefined, and `tokenize` drops it.
 */
const TOKEN = /\s+|((?:\d+\.?\d*|\.\d+)(?:[eE][-+]?\d+)?[uf]?|[A-Za-z_]\w*|[-+*/%<>=!]=|&&|\|\||\+\+|--|\S)/g;
const QUALIFIER = /^(const|highp|mediump|lowp|in|out|inout|flat|invariant|uniform|varying|attribute)$/;
const BUILT_IN_TYPE = /^(void|bool|int|uint|float|[iub]?vec[234]|mat[234](x[234])?|sampler\w+)$/;
/**
 * The place of a letter in its set is the index of the component: `b` is 2 in `rgba`, just as `z`
 * is in `xyzw`.
 */
const COMPONENTS = ['xyzw', 'rgba', 'stpq'];

const tokenize = (code: string): string[] => [...code.matchAll(TOKEN)].flatMap(([, token]) => token ?? []);
const isList = (value: Value | undefined): value is Value[] => Array.isArray(value);
const isMatrix = (value: Value): value is Value[][] => isList(value) && isList(value[0]);

/** Applies a function of numbers to vectors and numbers, component by component. */
const each =
  (operate: (...numbers: number[]) => number) =>
  (...values: Value[]): Value => {
    // Numbers are repeated along the longest list, and the recursion reaches into matrices: adding
    // 3 to [1, 2] gives [4, 5]. With no list among the values the function is applied directly,
    // which ends the recursion.
    const longest = values.reduce<number>((most, value) => (isList(value) ? Math.max(most, value.length) : most), 0);
    if (longest === 0) return operate(...(values as number[]));
    return Array.from({ length: longest }, (_, at) =>
      each(operate)(...values.map((value) => (isList(value) ? value[at]! : value))),
    );
  };

const sum = (values: Value): number => (values as number[]).reduce((total, value) => total + value, 0);
const multiplyEach = each((a, b) => a * b);
/**
 * Plain numbers are simply multiplied, so `length` also works for a number: -3 gives the root of
 * 9, which is 3.
 */
const dot = (a: Value, b: Value): number => (isList(a) ? sum(multiplyEach(a, b)) : (a as number) * (b as number));
const length = (a: Value): number => Math.sqrt(dot(a, a));
const minus = each((a, b) => a - b);

/**
 * Matrices are lists of columns, so the order of the factors matters. With a = [[1, 2], [3, 4]]
 * and the vector [5, 6], matrix times vector gives [1·5 + 3·6, 2·5 + 4·6] = [23, 34], and vector
 * times matrix gives [1·5 + 2·6, 3·5 + 4·6] = [17, 39]. A matrix times a matrix takes the second
 * one column by column. All else is multiplied component by component.
 */
function multiply(a: Value, b: Value): Value {
  if (isMatrix(a) && isList(b)) {
    if (isMatrix(b)) return b.map((column) => multiply(a, column));
    return a[0]!.map((_, row) => a.reduce((total, column, at) => total + dot(column[row]!, b[at]!), 0));
  }
  return isMatrix(b) && isList(a) ? b.map((column) => dot(a, column)) : multiplyEach(a, b);
}

/**
 * Compared as text, because `===` on two lists or structs would ask whether they are the same
 * object, not whether they hold the same numbers.
 */
const isSame = (a: Value, b: Value): boolean => JSON.stringify(a) === JSON.stringify(b);

const OPERATORS: Record<string, (a: Value, b: Value) => Value> = {
  '||': (a, b) => Number(!!a || !!b),
  '&&': (a, b) => Number(!!a && !!b),
  '==': (a, b) => Number(isSame(a, b)),
  '!=': (a, b) => Number(!isSame(a, b)),
  '<': each((a, b) => Number(a < b)),
  '>': each((a, b) => Number(a > b)),
  '<=': each((a, b) => Number(a <= b)),
  '>=': each((a, b) => Number(a >= b)),
  '+': each((a, b) => a + b),
  '-': minus,
  '*': multiply,
  '/': each((a, b) => a / b),
  '%': each((a, b) => a % b),
};
/** Those that bind least come first. */
const LEVELS = [['||'], ['&&'], ['==', '!='], ['<', '>', '<=', '>='], ['+', '-'], ['*', '/', '%']];

const clamp = (value: number, low: number, high: number): number => Math.min(high, Math.max(low, value));
/**
 * From 2 to 6, the value 3 has a share of 0.25 and gives 0.0625 · 2.5 = 0.15625. Outside the two
 * edges the clamped share gives exactly 0 or 1.
 */
const smoothstep = (from: number, to: number, value: number): number => {
  const share = clamp((value - from) / (to - from), 0, 1);
  return share * share * (3 - 2 * share);
};

/** The nearest texel. What is drawn in a browser only is grey. */
function texelAt(texture: Value, place: Value): Value {
  // A sampler that was given no texture holds null and ends up here, too.
  if (!(texture instanceof DataTexture)) return [0.5, 0.5, 0.5, 1];
  const { image, type, wrapS, wrapT } = texture;
  const { width, height, data } = image as { width: number; height: number; data: Uint8Array };
  const [column, row] = [
    [width, wrapS],
    [height, wrapT],
  ].map(([size, wrap], axis) => {
    const at = (place as number[])[axis]!;
    // Repeating keeps only the fraction, so -0.25 becomes 0.75. The upper limit just below 1 keeps
    // the far edge inside the image: at width 4 a place of 1 gives floor(3.99996) = 3, where 4
    // would already be in the next row.
    return Math.floor(clamp(wrap === RepeatWrapping ? at - Math.floor(at) : at, 0, 0.99999) * size!);
  }) as [number, number];
  // Derived from the size of the data, not from the format. Channels that the image lacks are
  // filled up with 0, and alpha with 1.
  const channels = data.length / (width * height);
  return [0, 0, 0, 1].map((missing, channel) => {
    const texel = data[channels * (row * width + column) + channel];
    if (channel >= channels || texel === undefined) return missing;
    if (type === HalfFloatType) return DataUtils.fromHalfFloat(texel);
    // Bytes are scaled to 0 to 1, so 255 reads as 1. Other arrays, such as floats, are taken as
    // they are.
    return data instanceof Uint8Array ? texel / 255 : texel;
  });
}

/**
 * One entry serves all overloads, since `each` adapts to numbers and vectors alike. Arguments that
 * a function here doesn't take, such as the level of detail of `textureLod`, are ignored.
 */
const BUILT_IN: Record<string, (...values: Value[]) => Value> = {
  ...Object.fromEntries(
    (['abs', 'acos', 'asin', 'ceil', 'cos', 'exp', 'floor', 'log', 'log2', 'sign', 'sin', 'sqrt', 'tan'] as const).map(
      (name) => [name, each(Math[name])],
    ),
  ),
  atan: each((y, x = 1) => Math.atan2(y, x)),
  clamp: each(clamp),
  cross: (a, b) => {
    const [[ax, ay, az], [bx, by, bz]] = [a, b] as [number[], number[]];
    return [ay! * bz! - az! * by!, az! * bx! - ax! * bz!, ax! * by! - ay! * bx!];
  },
  // From one pixel to the next nothing changes here.
  dFdx: each(() => 0),
  dFdy: each(() => 0),
  fwidth: each(() => 0.01),
  distance: (a, b) => length(minus(a, b)),
  dot,
  exp2: each((value) => 2 ** value),
  fract: each((value) => value - Math.floor(value)),
  inversesqrt: each((value) => 1 / Math.sqrt(value)),
  length,
  // What is done to the finished colour is the renderer's.
  linearToOutputTexel: (colour) => colour!,
  max: each(Math.max),
  min: each(Math.min),
  mix: each((a, b, share) => a + (b - a) * share),
  mod: each((a, b) => a - b * Math.floor(a / b)),
  // A vector of length 0 is divided by 1 and stays 0, where a division by its length would fill it
  // with NaN.
  normalize: (a) => multiplyEach(a, 1 / (length(a) || 1)),
  pow: each((a, b) => a ** b),
  radians: each((degrees) => (degrees * Math.PI) / 180),
  // The normal has to be of length 1, as the formula doesn't normalize it.
  reflect: (way, normal) => minus(way, multiplyEach(normal, 2 * dot(way, normal))),
  smoothstep: each(smoothstep),
  step: each((edge, value) => Number(value >= edge)),
  texture: texelAt,
  texture2D: texelAt,
  textureGrad: texelAt,
  textureLod: texelAt,
  // Row by row, it collects that item of every column: [[1, 2], [3, 4]] becomes [[1, 3], [2, 4]].
  transpose: (matrix) => (matrix as Value[][])[0]!.map((_, row) => (matrix as Value[][]).map((column) => column[row]!)),
};

/** A number, a vector or a matrix of that type out of whatever it is made from. */
function construct(type: string, parts: Value[]): Value {
  // Two levels are enough to take a matrix apart into its numbers, so vec3(1, vec2(2, 3)) sees 1,
  // 2, 3.
  const numbers = parts.flat(2) as number[];
  const [first = 0] = numbers;
  if (type.startsWith('mat')) {
    // The first digit counts columns and the last one rows. In `mat4` both are the same character,
    // in `mat3x2` they are 3 and 2.
    const [columns, rows] = [Number(type[3]), Number(type.at(-1))];
    if (isMatrix(parts[0]!)) return parts[0].slice(0, columns).map((column) => column.slice(0, rows));
    // Several numbers fill the columns one after the other. A single one goes on the diagonal with
    // 0 elsewhere, so mat2(5) is [[5, 0], [0, 5]].
    return Array.from({ length: columns }, (_, column) =>
      numbers.length > 1
        ? numbers.slice(column * rows, (column + 1) * rows)
        : Array.from({ length: rows }, (_, row) => (row === column ? first : 0)),
    );
  }
  // A single number fills the whole vector; of several, surplus ones are cut off, as in vec3(v) of
  // a vec4.
  if (/vec/.test(type))
    return numbers.length > 1 ? numbers.slice(0, Number(type.at(-1))) : Array(Number(type.at(-1))).fill(first);
  // Truncation goes towards zero, so int(-1.7) is -1.
  return /int/.test(type) ? Math.trunc(first) : type === 'bool' ? Number(first !== 0) : first;
}

/** Macros replaced, and what is meant for other cases left out. */
function preprocess(source: string, defines: Readonly<Record<string, number | string>>): string[] {
  const macros = new Map<string, { params?: string[]; body: string[] }>();
  // Set before the source is read, so that its first `#if` already sees them.
  for (const [name, value] of Object.entries(defines)) macros.set(name, { body: tokenize(`${value}`) });

  const expand = (tokens: readonly string[]): string[] => {
    const out: string[] = [];
    for (let at = 0; at < tokens.length; at++) {
      const token = tokens[at]!;
      const macro = macros.get(token);
      // A macro with parameters is one only when a bracket follows; otherwise its name is an
      // ordinary token.
      if (!macro || (macro.params && tokens[at + 1] !== '(')) {
        out.push(token);
        continue;
      }
      let { body } = macro;
      if (macro.params) {
        const values: string[][] = [[]];
        let depth = 1;
        // Starts behind the name and its opening bracket, with `depth` counting that bracket. Only
        // commas at depth 1 part the arguments: in `M(a, f(b, c))` the second argument is `f(b,
        // c)`. The bracket that brings the depth to 0 belongs to none of them.
        for (at += 2; depth > 0; at++) {
          const part = tokens[at];
          if (part === undefined) throw new Error(`GLSL: ${token} goes on in the next line`);
          if (part === '(') depth++;
          if (part === ')') depth--;
          if (part === ',' && depth === 1) values.push([]);
          else if (depth > 0) values.at(-1)!.push(part);
        }
        // The inner loop has already stepped past the closing bracket, and the outer loop is about
        // to step once more. Without this the token after the call would be lost.
        at--;
        const { params } = macro;
        // A token that is no parameter has the index -1, finds no argument there and stays as it
        // is.
        body = body.flatMap((part) => values[params.indexOf(part)] ?? part);
      }
      // What was put in is expanded again, so macros may be built on other macros, including those
      // defined after them but before this use.
      out.push(...expand(body.filter((part) => part !== token)));
    }
    return out;
  };

  // Chunks may include further chunks, hence the recursion. This happens before comments are
  // removed and lines are split, so included text gets the same treatment as the rest.
  const resolve = (code: string): string =>
    code.replace(/^[ \t]*#include +<(\w+)>/gm, (_, name: keyof typeof ShaderChunk) => resolve(ShaderChunk[name]));
  const isTrue = (condition: string): boolean => {
    // `defined` has to be answered before macros are expanded, or the name it asks about would
    // already have been replaced by its value.
    const told = condition.replace(/defined\s*\(?\s*(\w+)\s*\)?/g, (_, name) => String(Number(macros.has(name))));
    // Names that are still left have no definition and count as 0. Only literals and operators
    // remain, so an empty frame is enough to work the condition out.
    const tokens = expand(tokenize(told)).map((token) => (/^[A-Za-z_]/.test(token) ? '0' : token));
    return !!new Parser(tokens).expression().read({});
  };

  const lines = resolve(source)
    .replace(/\/\*[\s\S]*?\*\/|\/\/.*/g, '')
    .split('\n');
  /** Of each open #if: whether it is read now, and whether one of its cases has been. */
  const branches: { isOpen: boolean; isDone: boolean }[] = [];
  const out: string[] = [];
  for (const line of lines) {
    const [, directive, rest = ''] = /^\s*#\s*(\w+)\s*(.*?)\s*$/.exec(line) ?? [];
    // A line counts only if every surrounding `#if` is open, not just the innermost.
    const isOpen = branches.every((branch) => branch.isOpen);
    const branch = branches.at(-1);
    if (!directive) {
      if (isOpen) out.push(...expand(tokenize(line)));
    } else if (directive.startsWith('if')) {
      const isTaken =
        isOpen && (directive === 'if' ? isTrue(rest) : macros.has(rest.split(/\s/)[0]!) === (directive === 'ifdef'));
      branches.push({ isOpen: isTaken, isDone: isTaken });
    } else if (directive === 'endif') branches.pop();
    else if (branch && /^el/.test(directive)) {
      // A case opens only if none before it was taken and everything around it is open. After a
      // true `#if`, `isDone` keeps all later cases shut; inside a closed outer branch the second
      // test does. The condition of an `#elif` is looked at only when it could still open.
      branch.isOpen = !branch.isDone && branches.slice(0, -1).every((outer) => outer.isOpen);
      if (branch.isOpen && directive === 'elif') branch.isOpen = isTrue(rest);
      branch.isDone ||= branch.isOpen;
    } else if (isOpen && directive === 'define') {
      // Parameters need their bracket directly behind the name: `#define A(x) x` has one, while
      // `#define A (x)` is a plain macro with the body `(x)`.
      const [, name = '', params, body = ''] = /^(\w+)(?:\(([^)]*)\))?\s*(.*)$/.exec(rest) ?? [];
      macros.set(name, { params: params?.split(',').map((param) => param.trim()), body: tokenize(body) });
    } else if (isOpen && directive === 'undef') macros.delete(rest);
  }
  return out;
}

/** Turns tokens into functions of the variables' values. */
class Parser {
  /**
   * The closures hold on to this very object, so it may be filled and changed but not replaced by
   * another.
   */
  readonly globals: Frame = {};
  /** By name and number of parameters. */
  readonly routines = new Map<string, Routine>();
  /** What stands outside all functions. */
  readonly setup: Run[] = [];
  /** What is handed in, by name, with its type. */
  readonly inputs = new Map<string, string>();
  readonly varyings: string[] = [];
  /**
   * Members keep the order of their declaration, because a constructor hands out its arguments by
   * position.
   */
  private readonly structs = new Map<string, [name: string, type: string][]>();
  /**
   * Names declared so far in the function being read, and undefined outside functions. They
   * decide, while reading, whether a name belongs to the caller's frame or to `globals`.
   */
  private locals: Set<string> | undefined;
  private at = 0;

  constructor(private readonly tokens: readonly string[]) {}

  program(): void {
    // Goes strictly from top to bottom. Types and functions become known as they are read, so they
    // have to stand above their first use.
    while (this.at < this.tokens.length) {
      if (this.skip('precision')) while (this.take() !== ';');
      else if (this.skip('struct')) this.struct();
      else if (!this.skip(';')) this.global();
    }
  }

  expression(): Term {
    const term = this.ternary();
    const operator = this.next;
    if (operator !== '=' && !/^[-+*/%]=$/.test(operator)) return term;
    this.at++;
    // The right side is a whole expression again, so `a = b = 1` assigns from right to left.
    const { read: value } = this.expression();
    const { read, write } = term;
    if (!write) throw new Error(`GLSL: nothing can be put before ${this.around()}`);
    // The first character names the operation: `+=` finds `+`, while a plain `=` finds nothing and
    // just stores the value. `v *= m` therefore means v · m, with the vector on the left.
    const operate = OPERATORS[operator[0]!];
    return {
      read(frame) {
        const result = operate ? operate(read(frame), value(frame)) : value(frame);
        write(frame, result);
        return result;
      },
    };
  }

  private get next(): string {
    // Empty at the end of the tokens, so looking ahead never fails; `take` is what throws there,
    // which also ends loops that skip up to a missing `;` or `]`.
    return this.tokens[this.at] ?? '';
  }

  private take(): string {
    if (this.at >= this.tokens.length) throw new Error('GLSL: the shader ends too early');
    return this.tokens[this.at++]!;
  }

  private skip(token: string): boolean {
    if (this.next !== token) return false;
    this.at++;
    return true;
  }

  private expect(token: string): void {
    if (!this.skip(token)) throw new Error(`GLSL: no ${token} in ${this.around()}`);
  }

  private around(): string {
    return this.tokens.slice(Math.max(0, this.at - 8), this.at + 4).join(' ');
  }

  private isType(token: string): boolean {
    return BUILT_IN_TYPE.test(token) || this.structs.has(token);
  }

  private qualifiers(): string[] {
    const found: string[] = [];
    while (QUALIFIER.test(this.next)) found.push(this.take());
    return found;
  }

  private struct(): void {
    const name = this.take();
    const members: [string, string][] = [];
    this.expect('{');
    while (!this.skip('}')) {
      this.qualifiers();
      const type = this.take();
      do members.push([this.take(), type]);
      while (this.skip(','));
      this.expect(';');
    }
    this.structs.set(name, members);
  }

  private global(): void {
    const qualifiers = this.qualifiers();
    const type = this.take();
    // The type has been taken, so the current token is the name, and a bracket behind it tells a
    // function from a variable.
    if (this.tokens[this.at + 1] === '(') {
      this.routine();
      return;
    }
    if (!/uniform|attribute|varying/.test(`${qualifiers}`)) {
      // Kept as a step instead of being carried out now, since the values may depend on inputs and
      // have to be made afresh in each run.
      this.setup.push(this.declarations(type));
      return;
    }
    do {
      const name = this.take();
      // The size of an array is skipped; the value that is handed in brings its own length.
      if (this.skip('[')) while (this.take() !== ']');
      this.inputs.set(name, type);
      if (qualifiers.includes('varying')) this.varyings.push(name);
    } while (this.skip(','));
    this.expect(';');
  }

  private routine(): void {
    const name = this.take();
    const params: Routine['params'] = [];
    this.expect('(');
    while (!this.skip(')')) {
      const isOut = /out/.test(`${this.qualifiers()}`);
      const type = this.take();
      // `main(void)` has no parameters and is stored under `main 0`, just like `main()`.
      if (type !== 'void') params.push({ name: this.take(), isOut });
      if (this.skip('[')) while (this.take() !== ']');
      this.skip(',');
    }
    // A mere announcement of a function has no body to store.
    if (this.skip(';')) return;
    // Has to be set before the body is read, or parameters would be looked up among the globals.
    this.locals = new Set(params.map((param) => param.name));
    this.routines.set(`${name} ${params.length}`, { params, body: this.statement() });
    this.locals = undefined;
  }

  /** `type` has been read. */
  private declarations(type: string): Run {
    const made: { name: string; read?: Read }[] = [];
    do {
      const name = this.take();
      if (this.skip('[')) while (this.take() !== ']');
      made.push({ name, read: this.skip('=') ? this.expression().read : undefined });
      // Added only after the initial value was read: in `float x = x * 2.0;` the right side still
      // means a global `x`, unless the function already has a local one.
      this.locals?.add(name);
    } while (this.skip(','));
    this.expect(';');
    const { globals, locals } = this;
    return (frame) => {
      const owner = locals ? frame : globals;
      // Done one after the other, so in `float a = 1.0, b = a;` the second finds the first.
      // Without an initial value a variable starts at zero.
      for (const { name, read } of made) owner[name] = read?.(frame) ?? this.zeroOf(type);
      return undefined;
    };
  }

  private zeroOf(type: string): Value {
    const members = this.structs.get(type);
    return members
      ? Object.fromEntries(members.map(([name, kind]) => [name, this.zeroOf(kind)]))
      : construct(type, [0]);
  }

  private statement(): Run {
    if (this.skip(';')) return () => undefined;
    if (this.skip('{')) {
      const steps: Run[] = [];
      while (!this.skip('}')) steps.push(this.statement());
      return (frame) => {
        // The first statement that reports a flow ends the block and passes it on, up to the loop
        // or call that deals with it.
        for (const step of steps) {
          const flow = step(frame);
          if (flow) return flow;
        }
        return undefined;
      };
    }
    if (this.skip('if')) {
      this.expect('(');
      const { read } = this.expression();
      this.expect(')');
      const then = this.statement();
      const otherwise = this.skip('else') ? this.statement() : undefined;
      return (frame) => (read(frame) ? then(frame) : otherwise?.(frame));
    }
    if (this.skip('for')) return this.loop();
    for (const flow of ['break', 'continue', 'discard'] as const) {
      if (this.skip(flow)) {
        this.expect(';');
        return () => flow;
      }
    }
    if (this.skip('return')) {
      const read = this.next === ';' ? undefined : this.expression().read;
      this.expect(';');
      return (frame) => {
        // The value travels in the frame, where `call` picks it up. `return` is a keyword, so no
        // variable can have that name.
        if (read) frame.return = read(frame);
        return 'return';
      };
    }
    // A type begins a declaration only if a name follows: `vec3 a` declares something, `vec3(1.0)`
    // is an expression.
    if (QUALIFIER.test(this.next) || (this.isType(this.next) && /^[A-Za-z_]/.test(this.tokens[this.at + 1] ?? ''))) {
      this.qualifiers();
      return this.declarations(this.take());
    }
    const { read } = this.expression();
    this.expect(';');
    return (frame) => {
      read(frame);
      return undefined;
    };
  }

  private loop(): Run {
    this.expect('(');
    // Read as a statement, which takes the first semicolon with it; the second is expected
    // separately.
    const begin = this.statement();
    const { read: goesOn } = this.expression();
    this.expect(';');
    const { read: step } = this.expression();
    this.expect(')');
    const body = this.statement();
    return (frame) => {
      for (begin(frame); goesOn(frame); step(frame)) {
        const flow = body(frame);
        if (flow === 'break') break;
        // `return` and `discard` have to leave the loop and go further up. After `continue` the
        // step still runs.
        if (flow && flow !== 'continue') return flow;
      }
      return undefined;
    };
  }

  private ternary(): Term {
    const condition = this.binary(0);
    if (!this.skip('?')) return condition;
    const { read: yes } = this.expression();
    this.expect(':');
    const { read: no } = this.expression();
    const { read } = condition;
    // Only the chosen side is evaluated.
    return { read: (frame) => (read(frame) ? yes(frame) : no(frame)) };
  }

  private binary(level: number): Term {
    const operators = LEVELS[level];
    if (!operators) return this.unary();
    // Operands are read one level up, where operators bind more tightly, and the loop joins them
    // from the left: 8 - 3 - 2 is (8 - 3) - 2 = 3.
    let term = this.binary(level + 1);
    while (operators.includes(this.next)) {
      const operate = OPERATORS[this.take()]!;
      // The reader is taken out of `term` before `term` is replaced. A closure that looked at
      // `term` itself would find its own successor and call itself without end.
      const { read: left } = term;
      const { read: right } = this.binary(level + 1);
      term = { read: (frame) => operate(left(frame), right(frame)) };
    }
    return term;
  }

  private unary(): Term {
    if (this.skip('+')) return this.unary();
    if (this.skip('-')) {
      const { read } = this.unary();
      return { read: (frame) => multiplyEach(read(frame), -1) };
    }
    if (this.skip('!')) {
      const { read } = this.unary();
      return { read: (frame) => Number(!read(frame)) };
    }
    return this.postfix();
  }

  private postfix(): Term {
    let term = this.primary();
    for (;;) {
      if (this.skip('.')) term = memberOf(term, this.take());
      else if (this.skip('[')) {
        term = itemOf(term, this.expression().read);
        this.expect(']');
      } else if (this.next === '++' || this.next === '--') {
        const by = this.take() === '++' ? 1 : -1;
        const { read, write } = term;
        term = {
          read(frame) {
            // The value from before the change is the result, as `i++` demands.
            const before = read(frame) as number;
            write?.(frame, before + by);
            return before;
          },
        };
      } else return term;
    }
  }

  private primary(): Term {
    const token = this.take();
    if (token === '(') {
      const term = this.expression();
      this.expect(')');
      return term;
    }
    if (/^[\d.]/.test(token)) {
      // Parsing stops at a suffix, so `1.0f` gives 1 and `2u` gives 2.
      const number = Number.parseFloat(token);
      return { read: () => number };
    }
    if (token === 'true' || token === 'false') return { read: () => Number(token === 'true') };
    const isArray = this.isType(token) && this.next === '[';
    if (isArray) while (this.take() !== ']');
    if (this.next === '(') return { read: this.call(token, isArray) };
    const { globals } = this;
    const isLocal = this.locals?.has(token) ?? false;
    return {
      read(frame) {
        const value = (isLocal ? frame : globals)[token];
        // Stops at once instead of letting NaN spread through the rest of the calculation. Names
        // that the source doesn't declare, such as `gl_Position`, come into being in `globals`
        // when they are first written.
        if (value === undefined) throw new Error(`GLSL: ${token} has no value`);
        return value;
      },
      write(frame, value) {
        (isLocal ? frame : globals)[token] = value;
      },
    };
  }

  private call(name: string, isArray: boolean): Read {
    const args: Term[] = [];
    this.expect('(');
    while (!this.skip(')')) {
      args.push(this.expression());
      this.skip(',');
    }
    const values = (frame: Frame): Value[] => args.map(({ read }) => read(frame));
    if (isArray) return values;
    const members = this.structs.get(name);
    if (members) return (frame) => Object.fromEntries(values(frame).map((value, at) => [members[at]![0], value]));
    if (BUILT_IN_TYPE.test(name)) return (frame) => construct(name, values(frame));
    // Looked up once, while reading. A function of the shader takes precedence over a built-in one
    // if its number of parameters fits.
    const routine = this.routines.get(`${name} ${args.length}`);
    const builtIn = BUILT_IN[name];
    if (!routine) {
      if (!builtIn) throw new Error(`GLSL: ${name} is not known in ${this.around()}`);
      return (frame) => builtIn(...values(frame));
    }
    const { params, body } = routine;
    return (frame) => {
      // A function without a `return` value answers 0.
      const inner: Frame = { return: 0 };
      for (const [at, value] of values(frame).entries()) inner[params[at]!.name] = value;
      body(inner);
      // Copied back only after the body has run, through the `write` of the argument, so `f(v.x)`
      // can change one component. Such arguments are also read before the call and need a value by
      // then.
      for (const [at, param] of params.entries()) if (param.isOut) args[at]!.write?.(frame, inner[param.name]!);
      return inner.return!;
    };
  }
}

function memberOf({ read, write }: Term, name: string): Term {
  // All letters have to come from the same set. Names of struct members may match as well, which
  // does no harm, as `places` is used for lists only.
  const letters = COMPONENTS.find((set) => [...name].every((letter) => set.includes(letter)));
  const places = letters ? [...name].map((letter) => letters.indexOf(letter)) : [];
  return {
    read(frame) {
      const whole = read(frame);
      if (!isList(whole)) return (whole as Members)[name]!;
      return places.length === 1 ? whole[places[0]!]! : places.map((place) => whole[place]!);
    },
    write(frame, value) {
      const whole = read(frame);
      if (!isList(whole)) {
        (whole as Members)[name] = value;
        return;
      }
      // A copy, because other variables may hold the same list: after `b = a`, a change of `b.x`
      // must not show in `a`. Writing [5, 6] to `v.zx` with v = [1, 2, 3] puts 5 at place 2 and 6
      // at place 0, which gives [6, 2, 5].
      const changed = [...whole];
      for (const [at, place] of places.entries()) changed[place] = isList(value) ? value[at]! : value;
      write?.(frame, changed);
    },
  };
}

function itemOf({ read, write }: Term, index: Read): Term {
  return {
    read: (frame) => (read(frame) as Value[])[index(frame) as number]!,
    write(frame, value) {
      const changed = [...(read(frame) as Value[])];
      changed[index(frame) as number] = value;
      // Hands the changed list to the term it came from, so `m[1].x = 2.0` goes from component to
      // column to matrix and finally to the variable.
      write?.(frame, changed);
    },
  };
}

/** Of what a material doesn't use. */
const missing = (type: string): Value =>
  BUILT_IN_TYPE.test(type) && !/sampler/.test(type) ? construct(type, [0.5]) : null;

/** A shader that runs without a graphics card, for one corner or one pixel at a time. */
export class GlslProgram {
  private readonly parser: Parser;

  constructor(source: string, defines: Readonly<Record<string, number | string>> = {}) {
    this.parser = new Parser(preprocess(source, defines));
    this.parser.program();
  }

  /** Names of what it hands on, or takes over. */
  get varyings(): readonly string[] {
    return this.parser.varyings;
  }

  /** All its global variables afterwards, which the next run changes; nothing for a pixel that it discards. */
  run(given: Readonly<Frame>): Readonly<Frame> | undefined {
    const { globals, inputs, setup, routines } = this.parser;
    Object.assign(globals, given);
    for (const [name, type] of inputs) globals[name] = given[name] ?? missing(type);
    // Comes after the inputs, which the initial values of global variables may use.
    for (const declare of setup) declare(globals);
    return routines.get('main 0')!.body({}) === 'discard' ? undefined : globals;
  }
}
