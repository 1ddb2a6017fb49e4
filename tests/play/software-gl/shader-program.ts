/*
 * Turns a pair of GLSL shaders into two JavaScript functions that pass numbers through flat
 * arrays. The constructor does all the work: it translates both sources over one set of uniforms,
 * gives attributes their locations and vertex outputs their places in a corner, then writes code
 * around each `main` that loads and stores them. Both functions keep hold of the same `values`, so
 * a uniform written there counts from the next run on.
 */
import { GlslTranslator, Uniforms } from './glsl-translator';
import type { GlslType } from './glsl-types';
import type { ShaderRuntime } from './shader-runtime';

/** Numbers that every corner has before what its shader hands on: its place, and the size of a point. */
export const CORNER_HEAD = 5;

type RunVertex = (attributes: Float64Array, corners: Float64Array, at: number, vertex: number, copy: number) => void;
/** `pixel`: x, y, depth, 1/w, whether it is the front, x and y within a point. False for a pixel that is left out. */
type RunFragment = (corner: Float64Array, pixel: Float64Array, colours: Float64Array) => boolean;

/**
 * A term for each number. A list is read from the start of its memory, whatever place its second
 * part names.
 */
const termsOf = ({ type, parts }: { type: GlslType; parts: readonly string[] }): readonly string[] =>
  type.of === 'list' ? Array.from({ length: type.size }, (_, index) => `${parts[0]}[${index}]`) : parts;

/**
 * Looked up by GLSL name for uniforms and attributes, so a type that shaders take from outside
 * needs its entry here.
 */
const GL_NAMES: Readonly<Record<string, number>> = {
  float: 0x1406,
  vec2: 0x8b50,
  vec3: 0x8b51,
  vec4: 0x8b52,
  int: 0x1404,
  ivec2: 0x8b53,
  ivec3: 0x8b54,
  ivec4: 0x8b55,
  uint: 0x1405,
  uvec2: 0x8dc6,
  uvec3: 0x8dc7,
  uvec4: 0x8dc8,
  bool: 0x8b56,
  bvec2: 0x8b57,
  bvec3: 0x8b58,
  bvec4: 0x8b59,
  mat2: 0x8b5a,
  mat3: 0x8b5b,
  mat4: 0x8b5c,
  sampler2D: 0x8b5e,
  sampler3D: 0x8b5f,
  samplerCube: 0x8b60,
  sampler2DShadow: 0x8b62,
  samplerCubeShadow: 0x8dc5,
  sampler2DArray: 0x8dc1,
  isampler2D: 0x8dca,
  usampler2D: 0x8dd2,
};

/** One that is used, as WebGL lists it. */
export interface ActiveVariable {
  readonly name: string;
  readonly type: number;
  /**
   * Elements of a list, or 1.
   */
  readonly size: number;
  /** Of its first number. */
  readonly at: number;
}

/** A vertex shader with the fragment shader that goes on from it. */
export class ShaderProgram {
  readonly values: Float64Array;
  readonly uniforms: ActiveVariable[] = [];
  readonly attributes: ActiveVariable[] = [];
  /** Numbers of a corner. */
  readonly stride: number;
  /**
   * Above zero, it makes the rasteriser run the fragment shader for neighbouring pixels too.
   */
  readonly sites: number;
  readonly runVertex: RunVertex;
  readonly runFragment: RunFragment;
  /** Numbers that are the same all over a face. */
  readonly flat: readonly number[];

  constructor(vertexSource: string, fragmentSource: string, runtime: ShaderRuntime) {
    const uniforms = new Uniforms();
    const vertex = new GlslTranslator(vertexSource, uniforms);
    const fragment = new GlslTranslator(fragmentSource, uniforms);
    // Measured after both translators have been made, since they share `uniforms`. Unused uniforms
    // aren't listed, but the others keep their places.
    this.values = new Float64Array(uniforms.size);
    for (const [name, { type, at, isUsed }] of uniforms.all) if (isUsed) this.list(name, type, at);
    this.sites = vertex.siteCount + fragment.siteCount;

    const taken: string[] = [];
    let location = 0;
    // Puts `position` at location 0; the sort is stable, so the others keep their order.
    const isFirst = ({ name }: { name: string }): number => (name === 'position' ? 0 : 1);
    for (const { name, value } of [...vertex.inputs].sort((a, b) => isFirst(a) - isFirst(b))) {
      if (!vertex.isUsed(name)) continue;
      const { type, parts } = value;
      this.attributes.push({ name, type: GL_NAMES[type.name]!, size: 1, at: location });
      // Each column of a matrix takes a location of its own. For a mat3 at location 2, part 5 is
      // row 2 of column 1 and reads `A[14]`.
      const rows = type.size / (type.columns ?? 1);
      parts.forEach((part, index) => {
        taken.push(`${part}=A[${4 * (location + Math.floor(index / rows)) + (index % rows)}];`);
      });
      location += type.columns ?? 1;
    }

    const places = new Map<string, number>();
    const handed: string[] = [];
    const flat: number[] = [];
    let stride = CORNER_HEAD;
    for (const { name, value, isFlat } of vertex.outputs) {
      // A vec2 followed by a float gets places 5 and 7, and the stride becomes 8.
      places.set(name, stride);
      for (const term of termsOf(value)) {
        handed.push(`V[to+${stride}]=${term};`);
        if (isFlat) flat.push(stride);
        stride++;
      }
    }
    this.stride = stride;
    this.flat = flat;
    const built = (shader: GlslTranslator, name: string): readonly string[] => shader.globals.get(name)!.parts;
    const [position, size] = [built(vertex, 'gl_Position'), built(vertex, 'gl_PointSize')];
    // The outer function runs once and sets up the shader's globals around the returned one, which
    // runs for each corner. Position and point size fill the first five numbers, in the order the
    // rasteriser reads them.
    this.runVertex = new Function(
      'U',
      'R',
      `${vertex.code}
      return (A,V,to,id,copy)=>{
        ${built(vertex, 'gl_VertexID')[0]}=id;${built(vertex, 'gl_InstanceID')[0]}=copy;
        ${taken.join('')}main();
        ${[...position, ...size].map((part, index) => `V[to+${index}]=${part};`).join('')}${handed.join('')}
      };`,
    )(this.values, runtime);

    // Matched by name with the vertex outputs and read in the order they were stored. An input
    // that is never used needs no partner.
    const received = fragment.inputs.flatMap(({ name, value }) => {
      if (!fragment.isUsed(name)) return [];
      const place = places.get(name);
      if (place === undefined) throw new Error(`GLSL: no vertex shader hands on ${name}`);
      return termsOf(value).map((term, index) => `${term}=V[${place + index}];`);
    });
    // This order is the layout of `pixel`: four numbers of gl_FragCoord, then the front flag at 4,
    // which becomes a bool, then the point's x and y.
    const pixel = ['gl_FragCoord', 'gl_FrontFacing', 'gl_PointCoord'].flatMap((name) => built(fragment, name));
    const [depth] = built(fragment, 'gl_FragDepth');
    const colours = fragment.outputs.flatMap(({ value }) => value.parts);
    // `gone` outlives a run, so it is cleared before each `main`. The depth is written back only
    // if the shader uses gl_FragDepth; otherwise the rasteriser's own stays.
    this.runFragment = new Function(
      'U',
      'R',
      `${fragment.code}
      return (V,P,C)=>{
        ${pixel.map((part, index) => `${part}=P[${index}]${index === 4 ? '!==0' : ''};`).join('')}
        ${received.join('')}gone=false;main();
        ${colours.map((part, index) => `C[${index}]=${part};`).join('')}
        ${fragment.isUsed('gl_FragDepth') ? `P[2]=${depth};` : ''}
        return !gone;
      };`,
    )(this.values, runtime);
  }

  /**
   * Goes down through records until plain types are left, giving names like `lights[1].colour`. A
   * list of plain values stays one entry: a vec3 list of 12 numbers is listed with `[0]` and size
   * 4.
   */
  private list(name: string, type: GlslType, at: number): void {
    const { element, fields, size } = type;
    if (fields) {
      for (const [field, member] of fields) this.list(`${name}.${field}`, member.type, at + member.at);
    } else if (element?.fields) {
      for (let index = 0; index * element.size < size; index++) {
        this.list(`${name}[${index}]`, element, at + index * element.size);
      }
    } else {
      const plain = element ?? type;
      const suffix = element ? '[0]' : '';
      this.uniforms.push({ name: name + suffix, type: GL_NAMES[plain.name]!, size: size / plain.size, at });
    }
  }
}
