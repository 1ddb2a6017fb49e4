/**
 * A canvas for pictures that become textures or are drawn into others. It stays in plain memory: one on the graphics card
 * would have to wait for all shaders that are compiled there while the map grows.
 */
export function makeCanvas(width: number, height: number): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  canvas.getContext('2d', { willReadFrequently: true });
  return canvas;
}
