/*
 * Turns a call of one of GLSL's own functions into JavaScript source. Values come in as lists of
 * expressions, one per number, and the result goes out in the same form with its type. What works
 * number by number is taken from a table of templates, what mixes the numbers of a vector or
 * matrix is spelled out in a switch, and any other name is taken for an image read. Both kinds of
 * call that need a site draw on one running count, so their numbers never overlap.
 */
import { ASKING, perNumber } from './glsl-functions';
import { vectorOf } from './glsl-types';
import { BOOL, FLOAT, type NumberWriter, type Value } from './number-writer';

/** Calls GLSL's own functions. */
export class BuiltInCalls {
  /** Places at which an image is read, or asked how something changes from pixel to pixel. */
  sites = 0;

  constructor(private readonly js: NumberWriter) {}

  call(name: string, values: readonly Value[]): Value {
    // The formulas below repeat their operands, often several times, so each part is held first.
    const held = values.map(({ type, parts }) => ({ type, parts: parts.map((part) => this.js.hold(part)) }));
    const [a, b, c] = held as readonly Value[] as [Value, Value, Value];
    const onEach = perNumber[name];
    if (onEach) {
      // The widest operand sets the size of the result, and a single number serves every part:
      // max(vec3, float) pairs all three parts with the same float.
      const widest = held.reduce((one, other) => (other.type.size > one.type.size ? other : one));
      const part = (value: Value | undefined, index: number): string =>
        value ? value.parts[value.parts.length === 1 ? 0 : index]! : '';
      // A mix by booleans chooses the second value where true and the first where false, instead
      // of blending.
      const parts = widest.parts.map((_, index) =>
        name === 'mix' && c.type.of === 'bool'
          ? `(${part(c, index)}?${part(b, index)}:${part(a, index)})`
          : `(${onEach(part(a, index), part(b, index), part(c, index))})`,
      );
      return { type: ASKING.test(name) ? vectorOf('bool', widest.type.size) : widest.type, parts };
    }
    const dot = (one: readonly string[], other: readonly string[]): string =>
      `(${one.map((part, index) => `${part}*${other[index]}`).join('+')})`;
    const scaled = ({ type, parts }: Value, factor: string): Value => ({
      type,
      parts: parts.map((part) => `(${part}*${factor})`),
    });
    switch (name) {
      case 'dot':
        return { type: FLOAT, parts: [dot(a.parts, b.parts)] };
      case 'length':
        return { type: FLOAT, parts: [`(Math.sqrt(${dot(a.parts, a.parts)}))`] };
      case 'distance': {
        const apart = this.js.reckon('-', a, b).parts.map((part) => this.js.hold(part));
        return { type: FLOAT, parts: [`(Math.sqrt(${dot(apart, apart)}))`] };
      }
      // The factor is held once for all parts. A vector of length zero gives 0*Infinity, which is
      // NaN.
      case 'normalize':
        return scaled(a, this.js.hold(`(1/Math.sqrt(${dot(a.parts, a.parts)}))`));
      case 'cross': {
        const term = (i: number, j: number): string => `(${a.parts[i]}*${b.parts[j]}-${a.parts[j]}*${b.parts[i]})`;
        return { type: a.type, parts: [term(1, 2), term(2, 0), term(0, 1)] };
      }
      case 'reflect':
        return this.js.reckon('-', a, scaled(b, this.js.hold(`(2*${dot(a.parts, b.parts)})`)));
      case 'faceforward': {
        const factor = this.js.hold(`(${dot(b.parts, c.parts)}<0?1:-1)`);
        return scaled(a, factor);
      }
      case 'refract': {
        const along = this.js.hold(dot(b.parts, a.parts));
        const [ratio] = c.parts;
        // With a ratio of 1.5 and a dot product of -0.5 this is 1-2.25*0.75 = -0.6875: the ray
        // does not pass, and every part becomes 0 below. Until then Math.max keeps the root from
        // being NaN.
        const rest = this.js.hold(`(1-${ratio}*${ratio}*(1-${along}*${along}))`);
        const share = this.js.hold(`(${ratio}*${along}+Math.sqrt(Math.max(0,${rest})))`);
        const bent = this.js.reckon('-', scaled(a, ratio!), scaled(b, share));
        return { type: a.type, parts: bent.parts.map((part) => `(${rest}<0?0:${part})`) };
      }
      case 'modf': {
        const whole = { type: a.type, parts: a.parts.map((part) => this.js.copy(`Math.trunc(${part})`)) };
        // The unheld argument is passed here, since it is the place to write to and not a number
        // to read.
        this.js.store(values[1]!, whole);
        return this.js.reckon('-', a, whole);
      }
      case 'any':
      case 'all':
        return { type: BOOL, parts: [`(${a.parts.join(name === 'any' ? '||' : '&&')})`] };
      case 'transpose': {
        const side = a.type.columns!;
        // Numbers lie column by column, so part 1 of a mat3 comes from part 3. One side length
        // serves both ways, which holds for square matrices only.
        return {
          type: a.type,
          parts: a.parts.map((_, index) => a.parts[(index % side) * side + Math.floor(index / side)]!),
        };
      }
      case 'matrixCompMult':
        return { type: a.type, parts: a.parts.map((part, index) => `(${part}*${b.parts[index]})`) };
      case 'inverse':
      case 'determinant': {
        const { type } = a;
        // The outcome lands in R.answer, which image reads use too, so it is copied out at once.
        this.js.emit(`R.${name}(${type.columns},[${a.parts}]);`);
        return name === 'inverse'
          ? { type, parts: a.parts.map((_, index) => this.js.copy(`R.answer[${index}]`)) }
          : { type: FLOAT, parts: [this.js.copy('R.answer[0]')] };
      }
      case 'dFdx':
      case 'dFdy':
      case 'fwidth':
        // Each number takes a site of its own: a vec3 uses up three.
        return { type: a.type, parts: a.parts.map((part) => this.js.copy(`R.${name}(${this.sites++},${part})`)) };
      default:
        return this.readImage(name, held);
    }
  }

  private readImage(name: string, [sampler, ...values]: readonly Value[]): Value {
    if (sampler?.type.of !== 'sampler') throw new Error(`GLSL: the function ${name} is unknown`);
    // Drops the prefix of integer samplers as well, so isampler2D and sampler2D both give 2D,
    // which ends the name of the function called on R.
    const kind = sampler.type.name.replace(/^[iu]?sampler/, '');
    const given = values.flatMap(({ parts }) => parts);
    if (name === 'texture' && kind === '2DShadow') {
      return { type: FLOAT, parts: [this.js.copy(`R.shadow(${sampler.parts[0]},${given})`)] };
    }
    // The site is written before the count moves on: at 5 the call gets 5 and the next site is 8.
    const site = name === 'texture' ? `${this.sites},` : '';
    // Its place may have up to three numbers.
    if (site) this.sites += 3;
    this.js.emit(`R.${name}${kind}(${sampler.parts[0]},${site}${given});`);
    const isSize = name === 'textureSize';
    const type = isSize ? vectorOf('int', 2) : vectorOf('float', 4);
    return { type, parts: Array.from({ length: type.size }, (_, index) => this.js.copy(`R.answer[${index}]`)) };
  }
}
