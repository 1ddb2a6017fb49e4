const silence = (): undefined => undefined;

/** What a browser draws pictures with; this one keeps none. */
export function silentPen(): object {
  const pixels = (width: number, height: number) => ({
    width,
    height,
    data: new Uint8ClampedArray(4 * width * height),
  });
  const pen = {
    createImageData: pixels,
    getImageData: (_left: number, _top: number, width: number, height: number) => pixels(width, height),
    createRadialGradient: () => ({ addColorStop: silence }),
    createLinearGradient: () => ({ addColorStop: silence }),
    measureText: () => ({ width: 0 }),
  };
  return new Proxy<object>(pen, { get: (target, name) => Reflect.get(target, name) ?? silence, set: () => true });
}

/** A graphics driver that takes every shader and every call, and draws nothing. */
export function silentDriver(canvas: object): object {
  const numbers = new Map<string | symbol, number>();
  const numberOf = (name: string | symbol): number => {
    if (!numbers.has(name)) numbers.set(name, numbers.size + 1);
    return numbers.get(name)!;
  };
  const answers: Record<string, unknown> = {
    canvas,
    getContextAttributes: () => ({}),
    getExtension: () => ({}),
    getSupportedExtensions: () => [],
    getParameter(asked: number) {
      if (asked === numberOf('VERSION')) return 'WebGL 2.0';
      return asked === numberOf('SCISSOR_BOX') || asked === numberOf('VIEWPORT') ? [0, 0, 1, 1] : 4096;
    },
    getShaderPrecisionFormat: () => ({ precision: 23, rangeMin: 127, rangeMax: 127 }),
    getProgramParameter: (_program: object, asked: number) => (String(asked).length > 0 && !isCount(asked) ? true : 0),
    getShaderInfoLog: () => '',
    getProgramInfoLog: () => '',
    checkFramebufferStatus: () => numberOf('FRAMEBUFFER_COMPLETE'),
    getError: () => 0,
  };
  const isCount = (asked: number): boolean =>
    asked === numberOf('ACTIVE_UNIFORMS') || asked === numberOf('ACTIVE_ATTRIBUTES');
  return new Proxy(answers, {
    get(target, name) {
      if (name in target) return Reflect.get(target, name);
      return /^[A-Z]/.test(String(name)) ? numberOf(name) : () => ({});
    },
    has: () => true,
  });
}
