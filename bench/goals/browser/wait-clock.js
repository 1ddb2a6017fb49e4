// Runs in the page before the game, and times the player's waits. Nothing is drawn: without a graphics card one picture
// takes seconds, but the driver still gets every shader and every buffer.
{
  /** A frame of so many calls shows a world; fewer only clear the screen. */
  const PICTURE_CALLS = 20;
  const context = WebGL2RenderingContext.prototype;
  let calls = 0;
  let gl;
  for (const name of ['drawArrays', 'drawElements', 'drawArraysInstanced', 'drawElementsInstanced']) {
    context[name] = function () {
      gl = this;
      calls++;
    };
  }

  let wait;
  /** From now on, or from the page's navigation. */
  const beginWait = (began) => {
    wait = { began, programs: 0, tasks: [], end: undefined };
  };
  beginWait(0);

  const { linkProgram } = context;
  context.linkProgram = function (program) {
    wait.programs++;
    linkProgram.call(this, program);
  };
  new PerformanceObserver((list) => {
    for (const { startTime, duration } of list.getEntries()) if (startTime >= wait.began) wait.tasks.push(duration);
  }).observe({ type: 'longtask', buffered: true });

  const browserFrame = requestAnimationFrame.bind(window);
  window.requestAnimationFrame = (callback) =>
    browserFrame((time) => {
      calls = 0;
      callback(time);
      if (calls < PICTURE_CALLS || wait.end) return;
      // Comes back only when the driver has done all that it was asked for.
      gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4));
      wait.end = performance.now();
    });

  /** A fixed piece of what a wait is made of: objects, numbers and shaders. Tells its time, ms. */
  function work() {
    const began = performance.now();
    let things = [];
    for (let round = 0; round < 12; round++) {
      things = Array.from({ length: 20_000 }, (_, index) => ({
        x: Math.sin(index * 12.9898 + round),
        at: [index, round],
      }));
      things.sort((a, b) => a.x - b.x);
    }
    const compute = new OffscreenCanvas(1, 1).getContext('webgl2');
    const add = (program, type, source) => {
      const shader = compute.createShader(type);
      compute.shaderSource(shader, `#version 300 es\nprecision highp float;\n${source}`);
      compute.compileShader(shader);
      compute.attachShader(program, shader);
    };
    for (let number = 0; number < 6; number++) {
      const program = compute.createProgram();
      // Another text each time, or the driver would know it.
      const terms = Array.from({ length: 60 }, () => `sum += pow(abs(sin(sum.yzx * ${Math.random()})), vec3(1.7));`);
      add(program, compute.VERTEX_SHADER, 'in vec4 place; void main() { gl_Position = place; }');
      add(
        program,
        compute.FRAGMENT_SHADER,
        `out vec4 colour; void main() { vec3 sum = gl_FragCoord.xyz; ${terms.join('\n')} colour = vec4(sum, 1.0); }`,
      );
      linkProgram.call(compute, program);
      if (!compute.getProgramParameter(program, compute.LINK_STATUS))
        throw new Error(compute.getProgramInfoLog(program));
    }
    return things.length && performance.now() - began;
  }

  window.beginWait = () => beginWait(performance.now());
  window.isWaiting = () => wait.end === undefined;
  /** Both times in ms. */
  window.lastWait = () => ({
    time: wait.end - wait.began,
    longestTask: Math.max(0, ...wait.tasks),
    programs: wait.programs,
    work: Array.from({ length: 5 }, work).sort((a, b) => a - b)[2],
  });
}
