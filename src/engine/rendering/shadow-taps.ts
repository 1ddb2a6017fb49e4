import { ShaderChunk } from 'three';
import { patchShader } from '../../models/kit/patch-shader';

/** The place itself and two opposite pairs round it, on the whole as far away as three's five along a spiral. */
const TAP = /* glsl */ `
if ( sampleIndex == 0 ) return vec2( 0.0 );
vec2 far = 0.95 * vec2( cos( phi ), sin( phi ) );
vec2 arm = sampleIndex < 3 ? far : 0.62 * vec2( - far.y, far.x );
return sampleIndex % 2 == 0 ? arm : - arm;`;

/**
 * Once, before the first shader is compiled. Every lit pixel reads the sun's shadow map at five places, each by a sine
 * and a cosine of its own; these need one of either, and their opposite errors cancel out.
 */
export function alignShadowTaps(): void {
  if (ShaderChunk.shadowmap_pars_fragment.includes(TAP)) return;
  ShaderChunk.shadowmap_pars_fragment = patchShader(ShaderChunk.shadowmap_pars_fragment, {
    replace: 'return vec2( cos( theta ), sin( theta ) ) * r;',
    put: TAP,
  });
  // The sun's rays are parallel, so there is no perspective to divide by.
  ShaderChunk.lights_fragment_begin = patchShader(ShaderChunk.lights_fragment_begin, {
    replace: 'vDirectionalShadowCoord[ i ]',
    put: 'vec4( vDirectionalShadowCoord[ i ].xyz, 1.0 )',
  });
}
