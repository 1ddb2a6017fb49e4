// Runs in the page before the game. Frames come only when asked for, and what they draw is counted in place of being
// drawn: without a graphics card one picture takes seconds.
let calls = 0;
for (const name of ['drawArrays', 'drawElements', 'drawArraysInstanced', 'drawElementsInstanced']) {
  WebGL2RenderingContext.prototype[name] = () => calls++;
}
WebGL2RenderingContext.prototype.clear = () => {};

// A headless browser that holds the pointer may send mouse moves without end.
Element.prototype.requestPointerLock = async () => {};

const browserFrame = requestAnimationFrame.bind(window);
let waiting = [];
let time;
window.requestAnimationFrame = (callback) => waiting.push(callback);

/** Plays so many frames and tells the most draw calls of any of them, those of the shadows included. */
window.countFrames = (frames) => {
  let most = 0;
  for (let frame = 0; frame < frames; frame++) {
    const due = waiting;
    waiting = [];
    calls = 0;
    time = (time ?? performance.now()) + 1000 / 60;
    for (const callback of due) callback(time);
    most = Math.max(most, calls);
  }
  return most;
};

/** Plays one frame inside one of the browser's own, and tells its time with the page's style, layout and paint, ms. */
window.timeFrame = () =>
  new Promise((resolve, reject) => {
    browserFrame(() => {
      const start = performance.now();
      if (countFrames(1) === 0) reject(new Error('The game drew nothing in a timed frame'));
      // The first task after the browser has rendered.
      scheduler.postTask(() => resolve(performance.now() - start), { priority: 'user-blocking' });
    });
  });
