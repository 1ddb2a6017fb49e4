// Runs in the page before the game: draws single frames in which every pixel tells how often it was shaded, and which
// branches of its shader it took.
{
  const context = WebGL2RenderingContext.prototype;
  const { shaderSource, attachShader, useProgram, enable, disable, blendFunc } = context;
  const WRITES_COLOUR = 'out highp vec4 pc_fragColor;';
  /** As `shader-operations.ts` numbers them. */
  const BRANCH = /^\s*if ?\( .* \) \{$/gm;
  /** As many as a colour has bits for; its first one tells that a pixel was drawn at all. */
  const TOLD_AT_ONCE = 23;
  /** A graphics card skips a branch only where a whole group of pixels does: so many along a side. */
  const GROUP = 8;
  /** One pass over a pixel adds the smallest step of its red. */
  const COUNTED = `
uniform int toldBranches;
void main() {
  drawnMain();
  int taken = takenBranches[ max( 0, toldBranches ) ];
  ivec3 bits = ivec3( taken, taken >> 8, taken >> 16 ) & 255;
  pc_fragColor = vec4( toldBranches < 0 ? vec3( 1.0 ) : vec3( bits ), 255.0 ) / 255.0;
}
`;

  const sources = new WeakMap();
  const programs = new WeakMap();
  let program;
  let calls = [];

  context.shaderSource = function (shader, text) {
    if (!text.includes(WRITES_COLOUR)) return shaderSource.call(this, shader, text);
    sources.set(shader, text);
    let branch = 0;
    const noteBranch = (start) => {
      const set = Math.floor(branch / TOLD_AT_ONCE);
      return `${start} takenBranches[ ${set} ] |= ${2 << (branch++ % TOLD_AT_ONCE)};`;
    };
    const counted = text
      .replace(BRANCH, noteBranch)
      .replace(WRITES_COLOUR, `${WRITES_COLOUR}\nhighp ivec4 takenBranches = ivec4( 1 );`)
      .replace(/void main\s*\(\s*(void)?\s*\)/, 'void drawnMain()');
    shaderSource.call(this, shader, counted + COUNTED);
  };
  context.attachShader = function (owner, shader) {
    if (sources.has(shader)) programs.set(owner, sources.get(shader));
    attachShader.call(this, owner, shader);
  };
  context.useProgram = function (next) {
    program = next;
    useProgram.call(this, next);
  };
  // The picture only adds up.
  context.disable = function (state) {
    if (state !== this.BLEND) disable.call(this, state);
  };
  for (const name of ['blendFunc', 'blendFuncSeparate', 'blendEquation', 'blendEquationSeparate', 'clearColor']) {
    context[name] = () => {};
  }

  const isPicture = (gl) => gl.getParameter(gl.DRAW_FRAMEBUFFER_BINDING) === null;

  /** Draws a call alone, over the depths of those before it: it counts, or tells one set of the branches. */
  function drawAlone(gl, draw, toldBranches = -1) {
    const place = gl.getUniformLocation(program, 'toldBranches');
    gl.clearBufferfv(gl.COLOR, 0, [0, 0, 0, 0]);
    gl.uniform1i(place, toldBranches);
    if (toldBranches < 0) enable.call(gl, gl.BLEND);
    else disable.call(gl, gl.BLEND);
    blendFunc.call(gl, gl.ONE, gl.ONE);
    draw();
    const pixels = new Uint8Array(4 * gl.drawingBufferWidth * gl.drawingBufferHeight);
    gl.readPixels(0, 0, gl.drawingBufferWidth, gl.drawingBufferHeight, gl.RGBA, gl.UNSIGNED_BYTE, pixels);
    return pixels;
  }

  function shadedPixels(gl, draw) {
    const pixels = drawAlone(gl, draw);
    let sum = 0;
    for (let red = 0; red < pixels.length; red += 4) sum += pixels[red];
    return sum;
  }

  /** For each branch, the share of the drawn pixels whose group takes it; nothing where none can be told. */
  function takenBranches(gl, draw, set) {
    const pixels = drawAlone(gl, draw, set);
    const width = gl.drawingBufferWidth;
    const groups = new Map();
    for (let pixel = 0; 4 * pixel < pixels.length; pixel++) {
      const taken = pixels[4 * pixel] | (pixels[4 * pixel + 1] << 8) | (pixels[4 * pixel + 2] << 16);
      if (taken === 0) continue;
      const key = Math.floor(pixel / width / GROUP) * width + Math.floor((pixel % width) / GROUP);
      const group = groups.get(key) ?? { size: 0, taken: 0 };
      group.size++;
      group.taken |= taken;
      groups.set(key, group);
    }
    const sizeOf = (bit) => [...groups.values()].reduce((sum, { size, taken }) => sum + (taken & bit ? size : 0), 0);
    const drawn = sizeOf(1);
    return drawn === 0 ? [] : Array.from({ length: TOLD_AT_ONCE }, (_, branch) => sizeOf(2 << branch) / drawn);
  }

  function clear() {
    if (isPicture(this)) this.clearBufferfi(this.DEPTH_STENCIL, 0, 1, 0);
  }

  const INDEXED = ['drawElements', 'drawElementsInstanced'];
  const COPIED = ['drawArraysInstanced', 'drawElementsInstanced'];
  const counting = { clear };
  for (const name of [...INDEXED, 'drawArrays', 'drawArraysInstanced']) {
    const draw = context[name];
    counting[name] = function (...values) {
      const corners = values[INDEXED.includes(name) ? 1 : 2];
      const copies = COPIED.includes(name) ? values.at(-1) : 1;
      const triangles = values[0] === this.TRIANGLES ? (copies * corners) / 3 : 0;
      if (!isPicture(this)) return calls.push({ triangles, isShadow: true, pixels: 0 });
      const drawCall = () => draw.apply(this, values);
      const pixels = shadedPixels(this, drawCall);
      const shader = programs.get(program);
      const sets = pixels > 0 ? Math.ceil((shader.match(BRANCH)?.length ?? 0) / TOLD_AT_ONCE) : 0;
      const branches = Array.from({ length: sets }, (_, set) => takenBranches(this, drawCall, set)).flat();
      calls.push({ triangles, pixels, shader, branches });
    };
  }

  /** The draw calls of the next picture, and its pixels. A phone leaves out every other frame on the spheres. */
  window.pictureCost = () => {
    const uncounted = Object.fromEntries(Object.keys(counting).map((name) => [name, context[name]]));
    calls = [];
    Object.assign(context, counting);
    while (calls.length === 0) countFrames(1);
    Object.assign(context, uncounted);
    return { size: c.width * c.height, calls };
  };
}
