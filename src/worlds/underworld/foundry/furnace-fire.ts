/*
 * Paints one small flame texture at construction and then animates it by moving the texture's
 * offset, so no texel is painted twice.
 */
import { DataTexture, LinearFilter, MeshBasicMaterial, RepeatWrapping, SRGBColorSpace } from 'three';
import { lerp, smoothRamp } from '../../../math/scalars';

const SIDE = 64; // px

/** The blaze in the furnaces: white-hot at the grate, tongues above it. Lit paint this bright would come out pink. */
export class FurnaceFire {
  readonly material: MeshBasicMaterial;
  private readonly map = paintTongues();

  constructor() {
    this.material = new MeshBasicMaterial({ map: this.map, toneMapped: false });
  }

  flicker(clock: number): void {
    // The sideways drift can run on without end because the map repeats in u; the vertical sway
    // stays within 0.05, as v doesn't repeat.
    this.map.offset.set(0.23 * clock + 0.04 * Math.sin(7 * clock), 0.05 * Math.sin(11 * clock) * Math.sin(4.3 * clock));
  }
}

function paintTongues(): DataTexture {
  const texels = new Uint8Array(4 * SIDE * SIDE);
  for (let texel = 0; texel < SIDE * SIDE; texel++) {
    const turn = (2 * Math.PI * (texel % SIDE)) / SIDE;
    const up = Math.floor(texel / SIDE) / SIDE;
    // Whole waves per turn, 3 and 7, make the left and right edges meet.
    const tongue = 0.72 + 0.17 * Math.sin(3 * turn + 5 * up) + 0.12 * Math.sin(7 * turn - 8 * up);
    const heat = smoothRamp(0.5 + 1.6 * (tongue - up));
    const blaze = smoothRamp(2.4 * (tongue - up) - 0.25);
    // With both ramps at 1, green is 101 + 125 = 226; a Uint8Array would wrap past 255.
    texels.set(
      [lerp(190, 255, heat), lerp(42, 101, heat) + 125 * blaze, lerp(10, 30, heat) + 90 * blaze ** 3, 255],
      4 * texel,
    );
  }
  const map = new DataTexture(texels, SIDE, SIDE);
  map.colorSpace = SRGBColorSpace;
  map.wrapS = RepeatWrapping;
  map.magFilter = map.minFilter = LinearFilter;
  map.needsUpdate = true;
  return map;
}
