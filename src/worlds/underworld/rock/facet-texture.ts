import { DataTexture, RepeatWrapping } from 'three';
import { lcgRandom } from '../../../math/random-streams';
import { smoothed } from '../../../models/kit/smooth-texture';

const SIZE = 256;
/** Facets along one side of the picture. */
const FACETS = 8;

let texture: DataTexture | undefined;

/**
 * A tile of broken stone. Red and green tilt each facet, blue is its tone, all round one half; alpha falls to 0 in the
 * cracks between them.
 */
export function facetTexture(): DataTexture {
  if (texture) return texture;
  const random = lcgRandom(4171);
  const facets = Array.from({ length: FACETS ** 2 }, () => ({
    x: random(),
    y: random(),
    texel: [255 * random(), 255 * random(), 255 * random()],
  }));
  const texels = new Uint8Array(4 * SIZE ** 2);
  for (let at = 0; at < SIZE ** 2; at++) {
    const x = ((at % SIZE) * FACETS) / SIZE;
    const y = (Math.floor(at / SIZE) * FACETS) / SIZE;
    let [nearest, second, owner] = [9, 9, facets[0]!];
    for (let row = Math.floor(y) - 1; row <= y + 1; row++) {
      for (let column = Math.floor(x) - 1; column <= x + 1; column++) {
        const facet = facets[((row + FACETS) % FACETS) * FACETS + ((column + FACETS) % FACETS)]!;
        const distance = Math.sqrt((column + facet.x - x) ** 2 + (row + facet.y - y) ** 2);
        second = Math.min(second, Math.max(distance, nearest));
        if (distance >= nearest) continue;
        nearest = distance;
        owner = facet;
      }
    }
    texels.set(owner.texel, 4 * at);
    texels[4 * at + 3] = 255 * Math.min(1, 7 * (second - nearest));
  }
  texture = smoothed(new DataTexture(texels, SIZE, SIZE));
  texture.wrapS = RepeatWrapping;
  texture.wrapT = RepeatWrapping;
  return texture;
}
