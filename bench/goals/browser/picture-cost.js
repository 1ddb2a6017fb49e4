// Runs in the page before the game: draws single frames in which every pixel tells how often it was shaded.
{
  const context = WebGL2RenderingContext.prototype;
  const { shaderSource, attachShader, useProgram, enable, disable, blendFunc } = context;
  const WRITES_COLOUR = /out highp vec4 pc_fragColor/;
  /** One pass over a pixel adds the smallest step of its red. */
  const COUNTED = '\nvoid main() { drawnMain(); pc_fragColor = vec4( 1.0 / 255.0 ); }\n';

  const sources = new WeakMap();
  const programs = new WeakMap();
  let program;
  let calls = [];
  let shadedBefore = 0;

  context.shaderSource = function (shader, text) {
    if (!WRITES_COLOUR.test(text)) return shaderSource.call(this, shader, text);
    sources.set(shader, text);
    shaderSource.call(this, shader, text.replace(/void main\s*\(\s*(void)?\s*\)/, 'void drawnMain()') + COUNTED);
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

  /** How often pixels have been shaded since the picture was cleared. */
  function shadedPixels(gl) {
    const pixels = new Uint8Array(4 * gl.drawingBufferWidth * gl.drawingBufferHeight);
    gl.readPixels(0, 0, gl.drawingBufferWidth, gl.drawingBufferHeight, gl.RGBA, gl.UNSIGNED_BYTE, pixels);
    let sum = 0;
    for (let red = 0; red < pixels.length; red += 4) sum += pixels[red];
    return sum;
  }

  function clear() {
    if (!isPicture(this)) return;
    this.clearBufferfv(this.COLOR, 0, [0, 0, 0, 0]);
    this.clearBufferfi(this.DEPTH_STENCIL, 0, 1, 0);
    shadedBefore = 0;
  }

  /** three's loops are unrolled, so a lamp can be told from its number. */
  function darkLamps(gl) {
    const isDark = (lamp) => {
      const place = gl.getUniformLocation(program, `pointLights[${lamp}].color`);
      return place && gl.getUniform(program, place).every((part) => part === 0);
    };
    return [...Array(12).keys()].filter(isDark);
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
      enable.call(this, this.BLEND);
      blendFunc.call(this, this.ONE, this.ONE);
      draw.apply(this, values);
      const shaded = shadedPixels(this);
      const pixels = shaded - shadedBefore;
      shadedBefore = shaded;
      calls.push({ triangles, pixels, shader: programs.get(program), darkLamps: pixels > 0 ? darkLamps(this) : [] });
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
