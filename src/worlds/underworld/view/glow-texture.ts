import { DataTexture } from 'three';
import { smoothed } from '../../../models/kit/smooth-texture';

const SIZE = 32;

let texture: DataTexture | undefined;

/** A white dot that fades to nothing at its rim, for halos and spores. */
export function glowTexture(): DataTexture {
  if (texture) return texture;
  const texels = new Uint8Array(4 * SIZE * SIZE).fill(255);
  const offCentre = (texel: number) => (2 * texel + 1) / SIZE - 1;
  for (let at = 0; at < SIZE * SIZE; at++) {
    const distance = Math.hypot(offCentre(at % SIZE), offCentre(Math.floor(at / SIZE)));
    texels[4 * at + 3] = Math.round(160 * Math.max(0, 1 - distance) ** 3);
  }
  texture = smoothed(new DataTexture(texels, SIZE, SIZE), 1);
  return texture;
}
