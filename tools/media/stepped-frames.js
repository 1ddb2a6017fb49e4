// Runs in the page before the game. Frames come only when asked for, and only the last of each batch is drawn: without
// a graphics card one takes up to a second.
let isDrawn = true;
for (const name of ['drawArrays', 'drawElements', 'drawArraysInstanced', 'drawElementsInstanced']) {
  const draw = WebGL2RenderingContext.prototype[name];
  WebGL2RenderingContext.prototype[name] = function (...parameters) {
    if (isDrawn) draw.apply(this, parameters);
  };
}

let waiting = [];
let time = 0;
window.requestAnimationFrame = (callback) => waiting.push(callback);

/** Plays so many frames of 1/60 s. With `keep`, answers the last one as a PNG's data address. */
window.playFrames = (frames, keep = false) => {
  for (let frame = 1; frame <= frames; frame++) {
    const due = waiting;
    waiting = [];
    time += 1000 / 60;
    isDrawn = keep && frame === frames;
    for (const callback of due) callback(time);
  }
  isDrawn = true;
  return keep ? document.getElementById('c').toDataURL() : undefined;
};
