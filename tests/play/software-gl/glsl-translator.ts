/*
 * Reads the shader's tokens once from left to right and writes JavaScript as it goes, without
 * building a tree. Each value is carried as a list of JavaScript expressions, usually one for each
 * number it holds. The constructor first reads all globals and only notes where function bodies
 * begin; then it translates `main`, and a call jumps to the body of a function not yet translated
 * and back again. All reading methods share the position `at`, so each must leave it just behind
 * what it has read. Results of several numbers and handed-out parameters travel through registers
 * that the generated functions share.
 */
import { BuiltInCalls } from './built-in-calls';
import { HELPERS } from './glsl-functions';
import { tokensOf } from './glsl-tokens';
import { type GlslType, listOf, recordOf, typeNamed, vectorOf } from './glsl-types';
import { BOOL, FLOAT, INT, NumberWriter, type Value } from './number-writer';

/**
 * A function of the shader whose body was skipped when read. Overloads stand side by side under
 * one name, in the order of the source.
 */
interface Declared {
  readonly name: string;
  readonly type: GlslType;
  /**
   * `isHandedOut` holds for `out` and `inout`: on leaving, the values go back to the caller
   * through the `o` registers, lists excepted.
   */
  readonly parameters: readonly { name: string; type: GlslType; isHandedOut: boolean }[];
  /** Where its body begins. */
  readonly body: number;
  /** What it is called in JavaScript, once somebody has called it. */
  translated?: string;
}

export interface Uniform {
  /**
   * The place of its first number in `U`, counted in numbers and not in bytes.
   */
  readonly type: GlslType;
  readonly at: number;
  isUsed: boolean;
}

/** Shared by the two shaders of a program. */
export class Uniforms {
  readonly all = new Map<string, Uniform>();
  size = 0;

  /**
   * The first declaration wins, so a uniform that both shaders name has one place and is counted
   * once. A `mat4` followed by a `vec3` gives places 0 and 16 and a size of 19.
   */
  declare(name: string, type: GlslType): void {
    if (this.all.has(name)) return;
    this.all.set(name, { type, at: this.size, isUsed: false });
    this.size += type.size;
  }
}

const QUALIFIER = /^(const|in|out|inout|uniform|flat|smooth|invariant|centroid|highp|mediump|lowp)$/;
/**
 * From the loosest binding to the tightest; the index is the `level` of `binary`. Signs within one
 * string bind equally and are taken from left to right.
 */
const LEVELS = ['||', '^^', '&&', '|', '^', '&', '== !=', '< > <= >=', '<< >>', '+ -', '* / %'].map((signs) =>
  signs.split(' '),
);
/**
 * A letter's position in its set is the index of the number it picks, so `z`, `b` and `p` all mean
 * 2.
 */
const LETTERS = ['xyzw', 'rgba', 'stpq'];
/**
 * Declared like ordinary globals before the source is read, so that the shader can assign them and
 * `isUsed` can answer for them.
 */
const BUILT_IN: readonly (readonly [name: string, type: string])[] = [
  ['gl_Position', 'vec4'],
  ['gl_PointSize', 'float'],
  ['gl_FragCoord', 'vec4'],
  ['gl_FrontFacing', 'bool'],
  ['gl_PointCoord', 'vec2'],
  ['gl_FragDepth', 'float'],
  ['gl_VertexID', 'int'],
  ['gl_InstanceID', 'int'],
];

/**
 * Turns a shader into JavaScript that reckons with single numbers, which is fast. Only what `main` reaches is translated.
 * It knows as much GLSL as the game and its library use, and throws where it knows no more.
 */
export class GlslTranslator {
  /** The shader's own inputs and outputs, in their order. */
  readonly inputs: { name: string; value: Value; isFlat: boolean }[] = [];
  readonly outputs: { name: string; value: Value; isFlat: boolean }[] = [];
  /**
   * The outermost scope, at index 0 for every function. Uniforms are not in it; `primary` looks
   * for them last.
   */
  readonly globals = new Map<string, Value>();
  private readonly tokens: string[];
  private readonly records = new Map<string, GlslType>();
  private readonly functions = new Map<string, Declared[]>();
  /**
   * Finished functions. One is added after its body has been read, so those it calls usually stand
   * before it.
   */
  private readonly translated: string[] = [];
  private readonly used = new Set<string>();
  /**
   * The innermost scope comes last. While a function is being translated, index 1 holds its
   * parameters, which `handOut` relies on.
   */
  private scopes: Map<string, Value>[] = [this.globals];
  private current: Declared | undefined;
  /** Of `main`. */
  private beginning = '';
  /** What a `continue` has to do before it goes on, by open loop. */
  private readonly steps: string[] = [];
  /**
   * The index of the next token.
   */
  private at = 0;
  private readonly js = new NumberWriter();
  private readonly builtIn = new BuiltInCalls(this.js);

  constructor(
    source: string,
    private readonly uniforms: Uniforms,
  ) {
    this.tokens = tokensOf(source);
    for (const [name, type] of BUILT_IN) this.declare(name, typeNamed(type, this.records)!);
    // All globals have to be known before `main` is translated: calls look up functions by name,
    // and `beginning` must be complete when the text of `main` is put together.
    while (this.at < this.tokens.length) this.readGlobal();
    const prelude = this.js.text;
    const main = this.functions.get('main')![0]!;
    this.translate(main);
    // An `r` register carries one number of a result, an `o` register one number of a handed-out
    // parameter. A returned `mat4` fills r0 to r15.
    const registers = Array.from({ length: 64 }, (_, index) => `r${index},o${index}`);
    this.code = [HELPERS, `let gone=false,${registers};`, prelude, ...this.translated].join('\n');
  }

  /** Declares everything and the function `main`. It expects `U`, the uniforms, and `R`, the `ShaderRuntime`. */
  readonly code: string;

  /** Places at which it reads an image or asks how something changes from pixel to pixel. */
  get siteCount(): number {
    return this.builtIn.sites;
  }

  /**
   * Answers for globals only, and counts writing as well as reading. A uniform has its own
   * `isUsed`.
   */
  isUsed(name: string): boolean {
    return this.used.has(name);
  }

  // Reading

  private next(): string {
    return this.tokens[this.at++]!;
  }

  /**
   * Moves on only when the token matches, so it serves for optional parts of the grammar.
   */
  private take(token: string): boolean {
    if (this.tokens[this.at] !== token) return false;
    this.at++;
    return true;
  }

  private expect(token: string): void {
    if (this.take(token)) return;
    // Twelve tokens before the place, the unexpected one and four after it.
    const near = this.tokens.slice(Math.max(0, this.at - 12), this.at + 5).join(' ');
    throw new Error(`GLSL: "${token}" expected near "${near}"`);
  }

  private skipBraces(): void {
    // Starts in front of the opening brace. For `{ if (a) { } }` the depth runs 1, 2, 1, 0, and
    // reading ends behind the last brace.
    for (let depth = 0; ; ) {
      const token = this.next();
      if (token === '{') depth++;
      else if (token === '}' && --depth === 0) return;
    }
  }

  private readQualifiers(): Set<string> {
    const found = new Set<string>();
    for (;;) {
      const token = this.tokens[this.at]!;
      // A layout is dropped up to its closing bracket; places given in it have no effect here.
      if (token === 'layout') while (this.next() !== ')');
      else if (QUALIFIER.test(token)) found.add(this.next());
      else return found;
    }
  }

  private readType(): GlslType {
    const name = this.next();
    const type = typeNamed(name, this.records);
    if (!type) throw new Error(`GLSL: the type ${name} is unknown`);
    return this.readLength(type);
  }

  private readLength(type: GlslType): GlslType {
    if (!this.take('[')) return type;
    // A list without a length gets 0 for now. `declare` takes the true length from the initial
    // value.
    if (this.take(']')) return listOf(type, 0);
    const [length] = this.sequence().parts;
    this.expect(']');
    // The length is worked out here and now, outside the generated code, so it has to consist of
    // literals: `[2 * 4]` gives 8, while a variable of the shader is out of reach.
    return listOf(type, Number(new Function(`return ${length}`)()));
  }

  private readGlobal(): void {
    // Also swallows the semicolon behind a `struct`, which the branch below leaves standing.
    if (this.take(';')) return;
    if (this.take('precision')) {
      while (this.next() !== ';');
      return;
    }
    if (this.take('struct')) {
      const name = this.next();
      this.records.set(name, this.readRecord(name));
      return;
    }
    const qualifiers = this.readQualifiers();
    const type = this.readType();
    // The name is still unread, so the token after it tells `vec3 shade(` from `vec3 shade;`.
    if (this.tokens[this.at + 1] === '(') {
      this.readFunction(this.next(), type);
      return;
    }
    do {
      const name = this.next();
      const whole = this.readLength(type);
      if (qualifiers.has('uniform')) {
        this.uniforms.declare(name, whole);
        // In a `do` loop this goes on to the test for a comma, so `uniform float a, b;` declares
        // both.
        continue;
      }
      // Translated before the name is declared, so a name inside it can't mean the new variable.
      const initial = this.take('=') ? this.assignment() : undefined;
      const value = this.declare(name, whole, initial);
      if (initial && !qualifiers.has('const')) this.startAgain(value);
      const list = qualifiers.has('in') ? this.inputs : qualifiers.has('out') ? this.outputs : undefined;
      list?.push({ name, value, isFlat: qualifiers.has('flat') });
    } while (this.take(','));
    this.expect(';');
  }

  /** Each pixel finds a global variable as it was declared, whatever the one before has added to it. */
  private startAgain({ parts }: Value): void {
    // For a part `p` the prelude keeps `p_first`, and `main` opens with `p=p_first;`. Only globals
    // with an initial value that are not `const` come here.
    this.js.emit(`const ${parts.map((part) => `${part}_first=${part}`)};`);
    this.beginning += parts.map((part) => `${part}=${part}_first;`).join('');
  }

  private readRecord(name: string): GlslType {
    const members: { name: string; type: GlslType }[] = [];
    this.expect('{');
    while (!this.take('}')) {
      this.readQualifiers();
      const type = this.readType();
      // One type may serve several names, as in `vec3 a, b;`, and each name may add a length of
      // its own.
      do members.push({ name: this.next(), type: this.readLength(type) });
      while (this.take(','));
      this.expect(';');
    }
    return recordOf(name, members);
  }

  private readFunction(name: string, type: GlslType): void {
    const parameters: Declared['parameters'][number][] = [];
    this.expect('(');
    while (!this.take(')')) {
      const qualifiers = this.readQualifiers();
      const given = this.readType();
      // `(void)` means no parameters.
      if (given.of === 'void') continue;
      // A parameter may lack a name; it still takes its place in the order, under an empty one.
      const parameter = /^\w/.test(this.tokens[this.at]!) ? this.next() : '';
      const isHandedOut = qualifiers.has('out') || qualifiers.has('inout');
      parameters.push({ name: parameter, type: this.readLength(given), isHandedOut });
      this.take(',');
    }
    // A mere prototype is dropped. Since bodies are translated after all globals are read, a
    // function may be called above its definition anyway.
    if (this.take(';')) return;
    // `at` stands on the opening brace, so `translate` can read the body as a single block
    // statement.
    const declared: Declared = { name, type, parameters, body: this.at };
    this.functions.set(name, [...(this.functions.get(name) ?? []), declared]);
    this.skipBraces();
  }

  // Writing

  private declare(name: string, type: GlslType, initial?: Value): Value {
    // A list becomes one array with an offset, everything else a JavaScript variable for each
    // number. The fresh name keeps equal names of different scopes apart.
    const id = this.js.fresh(name);
    let value: Value;
    if (type.of === 'list') {
      // `float a[] = float[](1.0, 2.0)` has a declared length of 0, so the type of the initial
      // value decides how large the array is.
      const whole = initial?.type ?? type;
      value = { type: whole, parts: [id, '0'] };
      this.js.emit(`const ${id}=new Float64Array(${whole.size});`);
    } else {
      const parts = Array.from({ length: type.size }, (_, index) => `${id}_${index}`);
      value = { type, parts };
      const start = type.of === 'bool' ? 'false' : '0';
      const first = initial?.parts.map((part) => this.js.hold(part));
      // A type without numbers writes nothing, for a `let` without names would be no JavaScript.
      if (parts.length > 0) this.js.emit(`let ${parts.map((part, index) => `${part}=${first?.[index] ?? start}`)};`);
    }
    this.scopes.at(-1)!.set(name, value);
    if (initial && type.of === 'list') this.js.store(value, initial);
    return value;
  }

  /** Translates a function where it is first called. */
  private translate(declared: Declared): string {
    // Each function is translated once; later calls only need its name.
    if (declared.translated) return declared.translated;
    const { name, parameters, body } = declared;
    // Set before the body is read, so that a call met inside the body finds the name and doesn't
    // start the translation anew.
    declared.translated = name === 'main' ? name : this.js.fresh(name);
    // The call may stand in the middle of a caller's term, so the place, the scopes and the
    // current function are put back afterwards.
    const before = { at: this.at, scopes: this.scopes, current: this.current };
    this.at = body;
    this.current = declared;
    const scope = new Map<string, Value>();
    // The body sees globals and its own parameters, but no local names of the caller.
    this.scopes = [this.globals, scope];
    const names = parameters.flatMap(({ name: parameter, type }) => {
      const id = this.js.fresh(parameter);
      // A list arrives as an array and an offset. The callee thus works on the array it is given,
      // and needs no registers to hand it back.
      const parts =
        type.of === 'list' ? [id, `${id}_at`] : Array.from({ length: type.size }, (_, index) => `${id}_${index}`);
      scope.set(parameter, { type, parts });
      return parts;
    });
    // Capturing keeps this body out of the text of the caller, which is still being written.
    const [text] = this.js.capture(() => {
      this.statement();
      // For a body that runs to its end; `leave` does the same before a `return`.
      this.handOut();
    });
    const beginning = name === 'main' ? this.beginning : '';
    this.translated.push(`function ${declared.translated}(${names}){${beginning}${text}}`);
    this.at = before.at;
    this.scopes = before.scopes;
    this.current = before.current;
    return declared.translated;
  }

  private handOut(): void {
    // Counts on across parameters, exactly as `callOwn` does. With `out vec2 a, out float b`, `a`
    // goes to o0 and o1 and `b` to o2. Changing the order in one place breaks the other.
    let register = 0;
    for (const { name, type, isHandedOut } of this.current!.parameters) {
      if (!isHandedOut || type.of === 'list') continue;
      for (const part of this.scopes[1]!.get(name)!.parts) this.js.emit(`o${register++}=${part};`);
    }
  }

  // Statements

  private statement(): void {
    // One statement for each call, and the branches below call back for nested ones. A `discard`
    // leaves `main` at once; in another function it only sets `gone`, and the function runs on so
    // that its caller still gets a result.
    if (this.take(';')) return;
    if (this.take('{')) {
      this.inScope(() => {
        while (!this.take('}')) this.statement();
      });
    } else if (this.take('if')) {
      const condition = this.inBrackets();
      this.js.emit(`if(${condition}){`);
      this.inScope(() => this.statement());
      if (this.take('else')) {
        this.js.emit('}else{');
        this.inScope(() => this.statement());
      }
      this.js.emit('}');
    } else if (this.take('for')) this.inScope(() => this.loop());
    else if (this.take('while')) {
      this.js.emit('for(;;){');
      // The condition may write statements of its own while this string is built. They land inside
      // the endless loop, before the `if`, and so run anew on each round.
      this.js.emit(`if(!${this.inBrackets()})break;`);
      this.body('');
    } else if (this.take('return')) this.leave();
    else if (this.take('break')) this.js.emit('break;');
    else if (this.take('continue')) this.js.emit(`${this.steps.at(-1)}continue;`);
    else if (this.take('discard')) this.js.emit(this.current!.name === 'main' ? 'gone=true;return;' : 'gone=true;');
    else this.declarationOrTerm();
  }

  /**
   * Opens a JavaScript block and a scope of names together; both have to close together.
   */
  private inScope(read: () => void): void {
    this.scopes.push(new Map());
    this.js.emit('{');
    read();
    this.js.emit('}');
    this.scopes.pop();
  }

  private inBrackets(): string {
    this.expect('(');
    const [condition] = this.sequence().parts;
    this.expect(')');
    return condition!;
  }

  private loop(): void {
    this.expect('(');
    // The beginning stands outside the endless loop and runs once. `declarationOrTerm` takes the
    // semicolon itself.
    if (!this.take(';')) this.declarationOrTerm();
    this.js.emit('for(;;){');
    if (!this.take(';')) {
      this.js.emit(`if(!${this.sequence().parts[0]})break;`);
      this.expect(';');
    }
    // The step is read before the body but has to run after it, so its text is captured and handed
    // to `body`.
    const [step] = this.js.capture(() => {
      if (!this.take(')')) {
        this.sequence();
        this.expect(')');
      }
    });
    // The braces matter: the step is written at the end and again at each `continue`, and its
    // helper variables must not clash.
    this.body(`{${step}}`);
  }

  private body(step: string): void {
    // An inner loop puts its own step on top, so `continue` finds that of the loop it belongs to.
    // A `while` passes an empty one.
    this.steps.push(step);
    this.inScope(() => this.statement());
    this.steps.pop();
    // The second brace closes the `for(;;){` that the caller has opened.
    this.js.emit(`${step}}`);
  }

  private leave(): void {
    const parts = this.take(';') ? [] : this.sequence().parts.map((part) => this.js.hold(part));
    if (parts.length > 0) this.expect(';');
    this.handOut();
    // A single number is returned directly. A `vec3` is put into r0, r1 and r2 instead, which
    // spares making an array for each call.
    if (parts.length < 2) {
      this.js.emit(`return ${parts[0] ?? ''};`);
      return;
    }
    parts.forEach((part, index) => {
      this.js.emit(`r${index}=${part};`);
    });
    this.js.emit('return;');
  }

  private declarationOrTerm(): void {
    const token = this.tokens[this.at]!;
    // A type followed by a word declares something, as in `vec3 a`; `vec3(1.0)` is a term.
    const isDeclaration =
      QUALIFIER.test(token) || (typeNamed(token, this.records) && /^\w/.test(this.tokens[this.at + 1]!));
    if (isDeclaration) {
      this.readQualifiers();
      const type = this.readType();
      do {
        const name = this.next();
        const whole = this.readLength(type);
        // The initial value is read before `declare` runs, so in `float x = x * 2.0;` the right
        // side still means an outer `x`.
        this.declare(name, whole, this.take('=') ? this.assignment() : undefined);
      } while (this.take(','));
    } else this.sequence();
    this.expect(';');
  }

  // Terms

  private sequence(): Value {
    let value = this.assignment();
    // Earlier values are dropped, but the statements they wrote remain.
    while (this.take(',')) value = this.assignment();
    return value;
  }

  private assignment(): Value {
    const target = this.choice();
    const sign = this.tokens[this.at]!;
    if (!/^[-+*/%]?=$/.test(sign)) return target;
    this.at++;
    // Calling itself makes assignments group from the right: `a = b = c` sets `b` first. For `a *=
    // b` the first character of the sign gives the reckoning.
    const value = this.assignment();
    this.js.store(target, sign === '=' ? value : this.js.reckon(sign[0]!, target, value));
    return target;
  }

  private choice(): Value {
    const asked = this.binary(0);
    if (!this.take('?')) return asked;
    // The condition is repeated for each part below, three times for a `vec3`, hence it is held
    // first.
    const condition = this.js.hold(asked.parts[0]!);
    const [first, one] = this.js.capture(() => this.assignment());
    this.expect(':');
    const [second, other] = this.js.capture(() => this.assignment());
    const { type } = one;
    // Neither side wrote statements, so a plain conditional for each part will do.
    if (!(first || second)) {
      return { type, parts: one.parts.map((part, index) => `(${condition}?${part}:${other.parts[index]})`) };
    }
    const parts = one.parts.map(() => this.js.fresh());
    const take = (from: readonly string[]): string => parts.map((part, index) => `${part}=${from[index]};`).join('');
    // A side with statements must run them only when it is chosen, so both go into the branches of
    // an `if` and hand their parts to shared variables.
    this.js.emit(`let ${parts};if(${condition}){${first}${take(one.parts)}}else{${second}${take(other.parts)}}`);
    return { type, parts };
  }

  private binary(level: number): Value {
    const signs = LEVELS[level];
    if (!signs) return this.unary();
    // Tighter signs are read first. In `a + b * c` the level of `+` takes `a`, and the level below
    // it returns `b * c` whole. The loop makes `a - b - c` into `(a - b) - c`.
    let left = this.binary(level + 1);
    while (signs.includes(this.tokens[this.at]!)) {
      const sign = this.next();
      if (sign !== '&&' && sign !== '||') {
        left = this.js.reckon(sign, left, this.binary(level + 1));
        continue;
      }
      // The right side of `&&` and `||` may only run when the left one leaves the matter open, so
      // its statements are captured.
      const [before, right] = this.js.capture(() => this.binary(level + 1));
      if (!before) {
        left = { type: BOOL, parts: [`(${left.parts[0]}${sign}${right.parts[0]})`] };
        continue;
      }
      const name = this.js.fresh();
      const isOpen = sign === '&&' ? name : `!${name}`;
      // With `&&` the right side runs if the left was true, with `||` if it was false; otherwise
      // the left value stands as the result.
      this.js.emit(`let ${name}=${left.parts[0]};if(${isOpen}){${before}${name}=${right.parts[0]};}`);
      left = { type: BOOL, parts: [name] };
    }
    return left;
  }

  private unary(): Value {
    const sign = this.tokens[this.at]!;
    if (sign === '++' || sign === '--') {
      this.at++;
      const value = this.unary();
      // The variable is changed first and is itself the value, unlike in `postfix`.
      this.js.store(value, this.js.reckon(sign[0]!, value, { type: value.type, parts: ['1'] }));
      return value;
    }
    if (!/^[-+!~]$/.test(sign)) return this.postfix();
    this.at++;
    const { type, parts } = this.unary();
    // The brackets keep two minus signs apart: `- -1` becomes `(-(-1))`, not a `--`.
    return sign === '+' ? { type, parts } : { type, parts: parts.map((part) => `(${sign}${part})`) };
  }

  private postfix(): Value {
    let value = this.primary();
    for (;;) {
      if (this.take('[')) {
        const [index] = this.sequence().parts;
        this.expect(']');
        value = this.js.element(value, index!);
      } else if (this.take('.')) value = this.member(value, this.next());
      else if (this.tokens[this.at] === '++' || this.tokens[this.at] === '--') {
        const sign = this.next()[0]!;
        // The old value is copied before the store: with `i` at 3, `i++` yields 3 and leaves 4.
        const before = { type: value.type, parts: value.parts.map((part) => this.js.copy(part)) };
        this.js.store(value, this.js.reckon(sign, before, { type: value.type, parts: ['1'] }));
        value = before;
      } else return value;
    }
  }

  private member({ type, parts }: Value, name: string): Value {
    if (type.of === 'list') {
      // The only thing read from a list is its length, so the name isn't checked. A list of four
      // `vec3` has 12 numbers, and 12 / 3 gives 4.
      this.expect('(');
      this.expect(')');
      return { type: INT, parts: [String(type.size / type.element!.size)] };
    }
    // Fields come before letters, so a record may have one called `x`.
    const field = type.fields?.get(name);
    if (field) {
      if (field.type.of === 'list') throw new Error(`GLSL: the list ${name} in a record is not provided for`);
      return { type: field.type, parts: parts.slice(field.at, field.at + field.type.size) };
    }
    const letters = LETTERS.find((set) => set.includes(name[0]!))!;
    // `.bgr` picks parts 2, 1 and 0. They are the same expressions the value has, so `v.xy = w`
    // reaches the variable itself.
    return { type: vectorOf(type.of, name.length), parts: [...name].map((letter) => parts[letters.indexOf(letter)]!) };
  }

  private primary(): Value {
    const token = this.next();
    if (token === '(') {
      const value = this.sequence();
      this.expect(')');
      return value;
    }
    if (/^[\d.]/.test(token)) {
      // Hexadecimal is settled first, since `e` and `f` are digits there: `0xfe` is the whole
      // number 254, but `1e3` a float.
      const isHex = /^0x/i.test(token);
      const isFloat = !isHex && /[.ef]/i.test(token);
      const type = isFloat ? FLOAT : token.endsWith('u') ? vectorOf('uint', 1) : INT;
      return { type, parts: [String(Number(token.replace(isHex ? /u$/i : /[uf]$/i, '')))] };
    }
    if (token === 'true' || token === 'false') return { type: BOOL, parts: [token] };
    const type = typeNamed(token, this.records);
    if (type) return this.construct(type);
    if (this.take('(')) return this.call(token);
    // From the inside out, so an inner name hides an outer one.
    for (let depth = this.scopes.length - 1; depth >= 0; depth--) {
      const value = this.scopes[depth]!.get(token);
      if (!value) continue;
      if (depth === 0) this.used.add(token);
      return value;
    }
    const uniform = this.uniforms.all.get(token);
    if (!uniform) throw new Error(`GLSL: ${token} is unknown`);
    // Marked only when translated code names it, so a uniform in a function that is never called
    // stays unused.
    uniform.isUsed = true;
    return this.js.inMemory(uniform.type, 'U', String(uniform.at));
  }

  private readValues(): Value[] {
    const values: Value[] = [];
    // The opening bracket has been taken already. Each value is read by `assignment`, because
    // `sequence` would swallow the commas.
    while (!this.take(')')) {
      values.push(this.assignment());
      this.take(',');
    }
    return values;
  }

  private construct(plain: GlslType): Value {
    const type = this.readLength(plain);
    this.expect('(');
    const values = this.readValues();
    return this.js.construct(type, values);
  }

  private call(name: string): Value {
    const values = this.readValues();
    const candidates = this.functions.get(name)?.filter(({ parameters }) => parameters.length === values.length);
    // Equal types win; failing that, the first function with as many parameters. Without one, the
    // name goes to the built-in calls, even if the shader has it with another number of
    // parameters.
    const declared =
      candidates?.find(({ parameters }) => parameters.every(({ type }, index) => isSame(type, values[index]!.type))) ??
      candidates?.[0];
    return declared ? this.callOwn(declared, values) : this.builtIn.call(name, values);
  }

  private callOwn(declared: Declared, values: readonly Value[]): Value {
    const { type, parameters } = declared;
    const term = `${this.translate(declared)}(${values.flatMap(({ parts }) => parts)})`;
    let parts: string[] = [];
    if (type.size === 1) parts = [this.js.hold(`(${term})`)];
    else {
      this.js.emit(`${term};`);
      // Copied at once, since the next call overwrites the registers.
      parts = Array.from({ length: type.size }, (_, index) => this.js.copy(`r${index}`));
    }
    let register = 0;
    parameters.forEach((parameter, index) => {
      if (!parameter.isHandedOut || parameter.type.of === 'list') return;
      // Written back after the result is secured, in the order in which `handOut` filled the
      // registers.
      for (const part of values[index]!.parts) this.js.emit(`${part}=o${register++};`);
    });
    return { type, parts };
  }
}

function isSame(one: GlslType, other: GlslType): boolean {
  // Lists match whatever their lengths and elements are; other types match by name.
  return one.name === other.name || (one.of === 'list' && other.of === 'list');
}
