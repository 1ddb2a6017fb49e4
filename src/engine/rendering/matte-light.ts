import { ShaderChunk, ShaderLib } from 'three';

/** What the open sky adds to the light on matte surfaces: soft and cool, so that shadows stay readable. */
const SKY_LIGHT = 'vec3( 0.72, 0.86, 1.06 )';
/** The sun stands low: without this, level ground would get more light from the sky than from it. */
const SUN_LIGHT = 'reflectedLight.directDiffuse *= vec3( 1.38, 1.32, 1.2 );';
/** Long before the fog begins, distance turns the land a little pale and blue; the machines on it stay clear. */
const AIR_LIGHT = /* glsl */ `
#if defined( USE_ENVMAP ) && defined( USE_FOG )
outgoingLight = mix( outgoingLight, vec3( 0.34, 0.52, 0.64 ), 0.19 * ( 1.0 - exp( - max( 0.0, vFogDepth - 25.0 ) / 380.0 ) ) );
#endif`;

/**
 * The environment map is made for metal and paint. On matte materials (land, trees, houses) the library would add all
 * of it to the sun and burn them out, at the price of several texture reads for every pixel of ground. They take one
 * even light instead, and only in scenes that have an environment.
 */
export function softenMatteLight(): void {
  const evenly = ShaderChunk.lights_fragment_maps.replace('getIBLIrradiance( geometryNormal )', SKY_LIGHT);
  ShaderLib.lambert.fragmentShader = ShaderLib.lambert.fragmentShader
    .replace('#include <lights_fragment_maps>', evenly)
    .replace('#include <envmap_fragment>', `#include <envmap_fragment>${AIR_LIGHT}`)
    .replace(
      '#include <lights_fragment_end>',
      `#include <lights_fragment_end>\n#ifdef USE_ENVMAP\n${SUN_LIGHT}\n#endif`,
    );
}
