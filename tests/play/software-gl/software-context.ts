import { Image } from './image';
import { FIRST_SIDE, ImageUnits, layerOf } from './image-units';
import { type Canvas, type DrawingState, Rasteriser } from './rasteriser';
import { type ActiveVariable, ShaderProgram } from './shader-program';
import { ShaderRuntime } from './shader-runtime';
import { VertexBuffers } from './vertex-buffers';

interface Shader {
  readonly type: string;
  source: string;
}

interface Program {
  readonly shaders: Shader[];
  built?: ShaderProgram;
}

interface Place {
  readonly values: Float64Array;
  readonly at: number;
}

/** A renderbuffer is an image that nobody reads. */
interface Framebuffer {
  colour?: Image;
  level: number;
  layer: number;
  depth?: Image;
}

const LIMITS: Readonly<Record<string, unknown>> = {
  VERSION: 'WebGL 2.0',
  SHADING_LANGUAGE_VERSION: 'WebGL GLSL ES 3.00',
  SAMPLES: 0,
  MAX_SAMPLES: 0,
  // Large enough for every image, and so small that shadows are quickly drawn.
  MAX_TEXTURE_SIZE: 2048,
  MAX_VERTEX_ATTRIBS: 16,
};
/** Of matrices, by their type. */
const COLUMNS: Readonly<Record<number, number>> = { 35674: 2, 35675: 3, 35676: 4 };
/** The library counts on from these, joins them bit by bit, or knows them by number. */
const COUNTED: Readonly<Record<string, number>> = {
  TEXTURE0: 0,
  COLOR_ATTACHMENT0: 0,
  COLOR_BUFFER_BIT: 1,
  DEPTH_BUFFER_BIT: 2,
  STENCIL_BUFFER_BIT: 4,
  FLOAT_MAT2: 0x8b5a,
  FLOAT_MAT3: 0x8b5b,
  FLOAT_MAT4: 0x8b5c,
  SAMPLER_2D_SHADOW: 0x8b62,
  SAMPLER_CUBE_SHADOW: 0x8dc5,
  TEXTURE_CUBE_MAP_POSITIVE_X: FIRST_SIDE,
  TEXTURE_CUBE_MAP_NEGATIVE_Z: FIRST_SIDE + 5,
};

/**
 * As much of WebGL as the library's renderer needs, reckoned by the processor: what the game draws can be seen without a
 * browser. Constants are their own names. Each program is translated when it is first used.
 */
class SoftwareContext {
  readonly images = new ImageUnits();
  readonly buffers = new VertexBuffers();
  private readonly runtime = new ShaderRuntime();
  private readonly rasteriser = new Rasteriser(this.runtime);
  private readonly screen: Framebuffer = { colour: new Image(), depth: new Image(), level: 0, layer: 0 };
  private readonly state: DrawingState & { enabled: Set<string> } = {
    enabled: new Set(),
    depthFunc: 'LESS',
    writesDepth: true,
    writesColour: true,
    cullFace: 'BACK',
    frontFace: 'CCW',
    viewport: [],
    scissor: [],
    offset: [0, 0],
    blendEquation: 'FUNC_ADD',
    blend: ['ONE', 'ZERO', 'ONE', 'ZERO'],
  };
  private framebuffer = this.screen;
  private renderbuffer?: Image;
  private program?: Program;
  private clearColour = [0, 0, 0, 0];

  constructor(readonly canvas: { readonly width: number; readonly height: number }) {
    this.state.viewport = this.state.scissor = [0, 0, canvas.width, canvas.height];
  }

  getContextAttributes = () => ({ alpha: true, antialias: false, depth: true, stencil: false });
  getExtension = (name: string) => (/color_buffer_float|float_linear/.test(name) ? {} : null);
  getShaderPrecisionFormat = () => ({ precision: 23, rangeMin: 127, rangeMax: 127 });
  getParameter = (name: string) => (/_BOX$|VIEWPORT/.test(name) ? this.state.viewport : (LIMITS[name] ?? 32));
  getFramebufferAttachmentParameter = () => null;
  getError = () => 0;

  // Programs

  createShader = (type: string): Shader => ({ type, source: '' });
  shaderSource(shader: Shader, source: string): void {
    shader.source = source;
  }
  getShaderParameter = () => true;
  getShaderInfoLog = () => '';
  createProgram = (): Program => ({ shaders: [] });
  attachShader(program: Program, shader: Shader): void {
    program.shaders.push(shader);
  }
  getProgramInfoLog = () => '';

  private built(program: Program): ShaderProgram {
    const sourceOf = (type: string): string => program.shaders.find((shader) => shader.type === type)!.source;
    program.built ??= new ShaderProgram(sourceOf('VERTEX_SHADER'), sourceOf('FRAGMENT_SHADER'), this.runtime);
    return program.built;
  }

  getProgramParameter(program: Program, name: string): unknown {
    if (name === 'ACTIVE_UNIFORMS') return this.built(program).uniforms.length;
    return name === 'ACTIVE_ATTRIBUTES' ? this.built(program).attributes.length : true;
  }
  getActiveUniform = (program: Program, index: number): ActiveVariable => this.built(program).uniforms[index]!;
  getActiveAttrib = (program: Program, index: number): ActiveVariable => this.built(program).attributes[index]!;
  getAttribLocation = (program: Program, name: string): number =>
    this.built(program).attributes.find((attribute) => attribute.name === name)?.at ?? -1;
  getUniformLocation(program: Program, name: string): Place | null {
    const { uniforms, values } = this.built(program);
    const uniform = uniforms.find((one) => one.name === name);
    return uniform ? { values, at: uniform.at } : null;
  }
  useProgram(program: Program): void {
    this.program = program;
  }

  setUniform(place: Place | null, values: ArrayLike<number>): void {
    place?.values.set(values, place.at);
  }

  // What is drawn into

  createFramebuffer = (): Framebuffer => ({ level: 0, layer: 0 });
  bindFramebuffer(target: string, framebuffer: Framebuffer | null): void {
    if (target !== 'READ_FRAMEBUFFER') this.framebuffer = framebuffer ?? this.screen;
  }
  framebufferTexture2D(
    _: string,
    attachment: string | number,
    target: string | number,
    image: Image | null,
    level: number,
  ): void {
    if (typeof attachment === 'string') this.framebuffer.depth = image ?? undefined;
    else Object.assign(this.framebuffer, { colour: image ?? undefined, level, layer: layerOf(target) });
  }
  createRenderbuffer = (): Image => new Image();
  bindRenderbuffer(_: string, image: Image): void {
    this.renderbuffer = image;
  }
  renderbufferStorage(_: string, format: string, width: number, height: number): void {
    this.renderbuffer!.allocate(width, height, 1, format.startsWith('DEPTH') ? 1 : 4);
  }
  framebufferRenderbuffer(_: string, attachment: string | number, __: string, image: Image): void {
    this.framebufferTexture2D('', attachment, '', image, 0);
  }

  private get target(): Canvas {
    const { colour, depth, level, layer } = this.framebuffer;
    if (this.framebuffer === this.screen) {
      const { width, height } = this.canvas;
      const [held] = colour!.levels;
      if (held?.width !== width || held.height !== height) {
        colour!.allocate(width, height);
        depth!.allocate(width, height, 1, 1);
      }
    }
    const { width, height } = (colour?.levels[level] ?? depth?.levels[0])!;
    const side = 4 * width * height;
    const colours = colour?.levels[level]?.texels.subarray(layer * side, (layer + 1) * side);
    const depths = depth?.levels[0]?.texels;
    return { width, height, colours, depths, isBytes: colour?.isBytes ?? true };
  }

  // Drawing

  enable(name: string): void {
    this.state.enabled.add(name);
  }
  disable(name: string): void {
    this.state.enabled.delete(name);
  }
  depthFunc(name: string): void {
    this.state.depthFunc = name;
  }
  depthMask(isOn: boolean): void {
    this.state.writesDepth = isOn;
  }
  colorMask(isOn: boolean): void {
    this.state.writesColour = isOn;
  }
  cullFace(name: string): void {
    this.state.cullFace = name;
  }
  frontFace(name: string): void {
    this.state.frontFace = name;
  }
  viewport(...window: number[]): void {
    this.state.viewport = window;
  }
  scissor(...window: number[]): void {
    this.state.scissor = window;
  }
  polygonOffset(factor: number, units: number): void {
    this.state.offset = [factor, units];
  }
  blendEquation(name: string): void {
    this.state.blendEquation = name;
  }
  blendEquationSeparate(name: string): void {
    this.state.blendEquation = name;
  }
  blendFunc(source: string, target: string): void {
    this.state.blend = [source, target, source, target];
  }
  blendFuncSeparate(...names: string[]): void {
    this.state.blend = names;
  }
  clearColor(...colour: number[]): void {
    this.clearColour = colour;
  }
  clear(bits: number): void {
    const { width, height, colours, depths } = this.target;
    const [left, bottom, across, up] = (
      this.state.enabled.has('SCISSOR_TEST') ? this.state.scissor : [0, 0, width, height]
    ) as [number, number, number, number];
    for (let y = Math.max(0, bottom); y < Math.min(height, bottom + up); y++) {
      const [from, to] = [y * width + Math.max(0, left), y * width + Math.min(width, left + across)];
      if (bits & 2 && this.state.writesDepth) depths?.fill(1, from, to);
      if (!(bits & 1 && colours)) continue;
      const line = colours.subarray(4 * from, 4 * to);
      line.set(this.clearColour);
      for (let done = 4; done < line.length; done *= 2) line.copyWithin(done, 0, done);
    }
  }

  drawArrays(mode: string, first: number, count: number): void {
    this.draw(mode, first, count, 1);
  }
  drawArraysInstanced(mode: string, first: number, count: number, copies: number): void {
    this.draw(mode, first, count, copies);
  }
  drawElements(mode: string, count: number, type: string, offset: number): void {
    this.drawElementsInstanced(mode, count, type, offset, 1);
  }
  drawElementsInstanced(mode: string, count: number, type: string, offset: number, copies: number): void {
    const index = this.buffers.index(type);
    this.draw(mode, offset / index.BYTES_PER_ELEMENT, count, copies, index);
  }

  private draw(mode: string, first: number, count: number, copies: number, index?: ArrayLike<number>): void {
    const program = this.built(this.program!);
    this.runtime.images = this.images.bound;
    const attributes = program.attributes.flatMap(({ type, at }) => {
      const columns = COLUMNS[type] ?? 1;
      return Array.from({ length: columns }, (_, column) => this.buffers.readerOf(at + column));
    });
    this.rasteriser.draw(program, this.target, this.state, { mode, index, first, count, copies, attributes });
  }

  /** The screen, row by row from above, in bytes. */
  readScreen(): Uint8ClampedArray {
    const { width, height, texels } = this.screen.colour!.levels[0]!;
    const bytes = new Uint8ClampedArray(texels.length);
    for (let row = 0; row < height; row++) {
      for (let at = 0; at < 4 * width; at++) {
        bytes[4 * width * row + at] = 255 * texels[4 * width * (height - 1 - row) + at]!;
      }
    }
    return bytes;
  }
}

/** A canvas of so many pixels for the library's renderer, and what it shows after a frame. */
export function softwareCanvas(width: number, height: number) {
  const canvas = { width, height, style: {}, addEventListener() {}, removeEventListener() {} };
  const software = new SoftwareContext(canvas);
  const context = new Proxy(software, {
    get(_, name: string) {
      for (const part of [software, software.images, software.buffers]) {
        const member: unknown = Reflect.get(part, name);
        if (member !== undefined) return typeof member === 'function' ? member.bind(part) : member;
      }
      if (name in COUNTED) return COUNTED[name];
      if (/^[A-Z]/.test(name)) return name;
      if (name.startsWith('uniformMatrix')) {
        return (place: Place, _: boolean, values: readonly number[]) => software.setUniform(place, values);
      }
      if (/^uniform\d\w+v$/.test(name)) {
        return (place: Place, values: readonly number[]) => software.setUniform(place, values);
      }
      if (/^uniform\d/.test(name)) return (place: Place, ...values: number[]) => software.setUniform(place, values);
      if (/^vertexAttrib\dfv$/.test(name)) {
        return (location: number, values: readonly number[]) => software.buffers.setConstant(location, values);
      }
      // What frees or speeds up something changes no picture.
      return () => undefined;
    },
  }) as unknown as WebGL2RenderingContext;
  return { canvas: canvas as unknown as HTMLCanvasElement, context, readScreen: () => software.readScreen() };
}
