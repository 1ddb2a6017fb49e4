import { DataTexture } from 'three';
import { ValueNoise } from '../../math/noise';
import { clamp, smoothRamp } from '../../math/scalars';
import { smoothed } from '../../models/kit/smooth-texture';

const SIDE = 128;
/** In halves of the image; z is towards the eye. */
const LOBES = [
  { x: 0, y: 0, z: 0, radius: 0.5 },
  { x: 0.36, y: 0.26, z: 0.06, radius: 0.42 },
  { x: -0.2, y: 0.46, z: -0.04, radius: 0.36 },
  { x: -0.46, y: 0.02, z: 0.1, radius: 0.36 },
  { x: -0.26, y: -0.46, z: -0.02, radius: 0.33 },
  { x: 0.24, y: -0.36, z: 0.16, radius: 0.35 },
  { x: 0.6, y: -0.2, z: -0.06, radius: 0.24 },
  { x: -0.06, y: 0.12, z: 0.32, radius: 0.3 },
] as const;

/**
 * A lump of smoke. Red and green: which way its surface faces; blue: high on its bulges, low in the folds; alpha: how
 * thick it is.
 */
export const BILLOW_TEXTURE = paintBillow();

/** For shaders that draw with it. Their `billow` is a texel, `turn` the cosine and sine by which the image is turned. */
export const BILLOW_SHADING = `
uniform sampler2D billows;
float billowLight(vec4 billow, vec2 turn) {
  vec2 slope = 2.0 * billow.rg - 1.0;
  slope = vec2(turn.x * slope.x - turn.y * slope.y, turn.y * slope.x + turn.x * slope.y);
  vec3 facing = vec3(slope, sqrt(max(0.0, 1.0 - dot(slope, slope))));
  // Between the sun and the top of the sky.
  vec3 light = mat3(viewMatrix) * vec3(0.4, 0.89, 0.22);
  return smoothstep(-0.6, 0.9, dot(facing, light)) * (0.7 + 0.3 * billow.b);
}`;

function paintBillow(): DataTexture {
  const noise = new ValueNoise(3);
  const heights = new Float32Array(SIDE * SIDE);
  const pixels = new Uint8Array(4 * SIDE * SIDE);
  for (let pixel = 0; pixel < heights.length; pixel++) {
    const u = (2 * (pixel % SIDE) + 1) / SIDE - 1;
    const v = (2 * Math.floor(pixel / SIDE) + 1) / SIDE - 1;
    // Folded noise has round tops and sharp creases, as smoke has.
    const bulge = 1.3 * Math.abs(noise.at(3.3 * u, 3.3 * v) - 0.5) + 0.7 * Math.abs(noise.at(8 * v, 8 * u) - 0.5);
    let height = 0;
    let depth = 0;
    for (const { x, y, z, radius } of LOBES) {
      const inside = Math.max(0, 1 - ((u - x) ** 2 + (v - y) ** 2) / (1.2 * radius) ** 2);
      if (inside > 0) height = Math.max(height, (z + radius) * Math.sqrt(inside));
      depth += inside;
    }
    heights[pixel] = height + 0.16 * bulge;
    const rim = smoothRamp(8 * (0.98 - Math.sqrt(u * u + v * v)));
    pixels[4 * pixel + 2] = 255 * clamp(0.15 + 1.15 * bulge, 0, 1);
    pixels[4 * pixel + 3] = 255 * rim * clamp(0.75 * depth + 0.6 * bulge - 0.36, 0, 1);
  }
  for (let pixel = 2 * SIDE; pixel < heights.length - 2 * SIDE; pixel++) {
    const right = ((heights[pixel - 2]! - heights[pixel + 2]!) * SIDE) / 8;
    const up = ((heights[pixel - 2 * SIDE]! - heights[pixel + 2 * SIDE]!) * SIDE) / 8;
    const length = Math.sqrt(1 + right * right + up * up);
    pixels[4 * pixel] = 127.5 * (1 + right / length);
    pixels[4 * pixel + 1] = 127.5 * (1 + up / length);
  }
  return smoothed(new DataTexture(pixels, SIDE, SIDE), 1);
}
