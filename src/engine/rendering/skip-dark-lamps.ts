import { ShaderChunk } from 'three';
import { patchShader } from '../../models/kit/patch-shader';

/** Beyond its distance a lamp gives nothing; without one it reaches everywhere. */
const IS_LAMP_FELT = /* glsl */ `
bool isLampFelt( const in PointLight lamp, const in vec3 place ) {
  return lamp.color != vec3( 0.0 ) && ( lamp.distance == 0.0 || distance( lamp.position, place ) < lamp.distance );
}
`;

/**
 * Once, before the first shader is compiled. Muzzles, fires and lasers are dark nearly always, but can't leave the
 * scene: their number is a part of every program. Without this, each lit pixel would reckon with all of them.
 */
export function skipDarkLamps(): void {
  if (ShaderChunk.lights_pars_begin.includes('isLampFelt')) return;
  ShaderChunk.lights_pars_begin = patchShader(ShaderChunk.lights_pars_begin, {
    before: 'void getPointLightInfo(',
    put: IS_LAMP_FELT,
  });
  ShaderChunk.lights_fragment_begin = patchShader(
    ShaderChunk.lights_fragment_begin,
    { before: 'getPointLightInfo(', put: 'if ( isLampFelt( pointLight, geometryPosition ) ) {' },
    // The loop over the point lights is the first one.
    { before: '#pragma unroll_loop_end', put: '}' },
  );
}
