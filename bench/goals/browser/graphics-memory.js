// Runs in the page before the game, and keeps book of what WebGL is asked to hold.
{
  const gl = WebGL2RenderingContext.prototype;
  /** Bytes of a texel. Drivers keep every other format that three uses in four or fewer. */
  const WIDE_FORMATS = { [gl.RGBA16F]: 8, [gl.RG32F]: 8, [gl.RGBA32F]: 16 };
  const texelBytes = (format) => WIDE_FORMATS[format] ?? 4;
  /** The smaller copies of a texture add a third. */
  const levelShare = (levels) => (levels > 1 ? 4 / 3 : 1);

  const sizes = new Map();

  function after(name, note) {
    const original = gl[name];
    gl[name] = function (...values) {
      original.apply(this, values);
      note(this, ...values);
    };
  }

  after('bufferData', (context, target, data) => {
    const binding = target === gl.ELEMENT_ARRAY_BUFFER ? gl.ELEMENT_ARRAY_BUFFER_BINDING : gl.ARRAY_BUFFER_BINDING;
    sizes.set(context.getParameter(binding), data.byteLength ?? data);
  });
  after('texStorage2D', (context, target, levels, format, width, height) => {
    const [binding, faces] = target === gl.TEXTURE_2D ? [gl.TEXTURE_BINDING_2D, 1] : [gl.TEXTURE_BINDING_CUBE_MAP, 6];
    sizes.set(context.getParameter(binding), faces * width * height * texelBytes(format) * levelShare(levels));
  });
  after('texStorage3D', (context, target, levels, format, width, height, depth) => {
    const binding = target === gl.TEXTURE_3D ? gl.TEXTURE_BINDING_3D : gl.TEXTURE_BINDING_2D_ARRAY;
    sizes.set(context.getParameter(binding), width * height * depth * texelBytes(format) * levelShare(levels));
  });
  // Render targets are made this way, one call for each face of a cube.
  after('texImage2D', (context, target, level, format, width, height) => {
    const [binding, faces] = target === gl.TEXTURE_2D ? [gl.TEXTURE_BINDING_2D, 1] : [gl.TEXTURE_BINDING_CUBE_MAP, 6];
    if (level === 0) sizes.set(context.getParameter(binding), faces * width * height * texelBytes(format));
  });
  after('renderbufferStorage', (context, _target, format, width, height) => {
    sizes.set(context.getParameter(gl.RENDERBUFFER_BINDING), width * height * texelBytes(format));
  });
  for (const name of ['deleteBuffer', 'deleteTexture', 'deleteRenderbuffer']) {
    after(name, (_context, object) => sizes.delete(object));
  }

  /** Bytes, without the canvas's own picture. */
  window.graphicsMemory = () => {
    const held = { buffers: 0, textures: 0 };
    for (const [object, bytes] of sizes) held[object instanceof WebGLBuffer ? 'buffers' : 'textures'] += bytes;
    return held;
  };
}
