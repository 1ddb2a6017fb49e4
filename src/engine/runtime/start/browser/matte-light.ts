import { ShaderChunk, ShaderLib } from 'three';

/** What the open sky adds to the light on matte surfaces: soft and cool, so that shadows stay readable. */
const SKY_LIGHT = 'vec3( 0.72, 0.86, 1.06 )';
/** The sun stands low: without this, level ground would get more light from the sky than from it. */
const SUN_LIGHT = 'reflectedLight.directDiffuse *= vec3( 1.38, 1.32, 1.2 );';

/**
 * The environment map is made for metal and paint. On matte materials (land, trees, houses) the library would add all
 * of it to the sun and burn them out, at the price of several texture reads for every pixel of ground. They take one
 * even light instead, and only in scenes that have an environment.
 */
export function softenMatteLight(): void {
  const evenly = ShaderChunk.lights_fragment_maps.replace('getIBLIrradiance( geometryNormal )', SKY_LIGHT);
  ShaderLib.lambert.fragmentShader = ShaderLib.lambert.fragmentShader
    .replace('#include <lights_fragment_maps>', evenly)
    .replace(
      '#include <lights_fragment_end>',
      `#include <lights_fragment_end>\n#ifdef USE_ENVMAP\n${SUN_LIGHT}\n#endif`,
    );
}
