// Runs in the page before the game.
{
  const context = WebGL2RenderingContext.prototype;
  const { linkProgram } = context;

  /** Of every shader program so far: its material's type, and the switches that it was built with. */
  window.linkedPrograms = [];

  context.linkProgram = function (program) {
    const source = this.getAttachedShaders(program).map((shader) => this.getShaderSource(shader));
    const defines = source.join('\n').matchAll(/^#define (?:SHADER_TYPE )?(Mesh\w+|\w+Material|USE_\w+|\w+_S\w+ED)$/gm);
    linkedPrograms.push([...new Set(Array.from(defines, ([, name]) => name))].join(' '));
    linkProgram.call(this, program);
  };
}
