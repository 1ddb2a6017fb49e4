import { DataTexture, LinearFilter, LinearMipmapLinearFilter, RGBAFormat } from 'three';
import { lerp } from '../../math/scalars';

const SIDE = 128;
const PATCHES = 18;
/** Turns each patch away from the last one without ever lining two of them up. */
const GOLDEN_ANGLE = 2.399;

/** A ragged white cloud, painted number by number: every world and every test can make one. */
export function smokeTexture(): DataTexture {
  const opacity = new Float32Array(SIDE * SIDE);
  // The others leave a hole in the middle, which shows where many puffs rise from one place.
  paintPatch(opacity, SIDE / 2, SIDE / 2, 34);
  for (let patch = 0; patch < PATCHES; patch++) {
    const angle = GOLDEN_ANGLE * patch;
    paintPatch(opacity, 64 + 24 * Math.cos(angle), 64 + 24 * Math.sin(angle), 17 + ((13 * patch) % 21));
  }
  const pixels = new Uint8Array(4 * SIDE * SIDE).fill(255);
  opacity.forEach((value, pixel) => {
    pixels[4 * pixel + 3] = Math.round(255 * value);
  });
  const texture = new DataTexture(pixels, SIDE, SIDE, RGBAFormat);
  texture.magFilter = LinearFilter;
  texture.minFilter = LinearMipmapLinearFilter;
  texture.generateMipmaps = true;
  texture.needsUpdate = true;
  return texture;
}

/** Lays one soft disc over what is painted already. */
function paintPatch(opacity: Float32Array, x: number, y: number, radius: number): void {
  const bottom = Math.min(SIDE, Math.ceil(y + radius));
  const right = Math.min(SIDE, Math.ceil(x + radius));
  for (let row = Math.max(0, Math.floor(y - radius)); row < bottom; row++) {
    for (let column = Math.max(0, Math.floor(x - radius)); column < right; column++) {
      const away = Math.hypot(column + 0.5 - x, row + 0.5 - y) / radius;
      if (away >= 1) continue;
      const over = away < 0.45 ? lerp(240, 160, away / 0.45) : lerp(160, 0, (away - 0.45) / 0.55);
      const pixel = row * SIDE + column;
      const under = opacity[pixel]!;
      opacity[pixel] = under + (1 - under) * (over / 255);
    }
  }
}
