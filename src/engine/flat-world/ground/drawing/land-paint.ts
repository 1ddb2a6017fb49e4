import type { MeshLambertMaterial } from 'three';
import { editShaders } from '../../../../models/kit/patch-shader';

/** `landPaint`: the colour in which land is drawn, from the one that it is stored in. */
export const LAND_PAINT = /* glsl */ `
/** 0 for snow and bare rock, which take no tints. */
float landHue( vec3 painted ) {
  float strongest = max( painted.r, max( painted.g, painted.b ) );
  return smoothstep( 0.2, 0.45, 1.0 - min( painted.r, min( painted.g, painted.b ) ) / max( strongest, 0.01 ) );
}

/** 1 for grass. */
float landGreen( vec3 painted ) {
  return smoothstep( 0.0, 0.2, ( painted.g - max( painted.r, painted.b ) ) / max( painted.g, 0.01 ) );
}

/** Sunburnt where \`dry\` is above 0 and lush below; it reaches about a half either way. */
vec3 landPatches( vec3 painted, float dry ) {
  return painted * ( 1.0 + dry * mix( vec3( 0.3, 0.34, 0.36 ), vec3( 0.95, 0.42, 0.0 ), landGreen( painted ) ) );
}

vec3 landPaint( vec3 stored ) {
  float landLight = dot( stored, vec3( 0.3, 0.6, 0.1 ) );
  float paleness = smoothstep( 0.28, 0.7, landLight );
  float greyness = 1.0 - smoothstep( 0.16, 0.34, max( stored.r, stored.g ) - stored.b );
  vec3 fuller = mix( vec3( landLight ), stored, mix( 1.15, 2.1, paleness * greyness ) );
  // Whatever is greenest is grass: fresh, and never olive drab.
  float fresh = smoothstep( 0.05, 0.4, ( 2.0 * stored.g - stored.r - stored.b ) / max( stored.g, 0.01 ) );
  fuller *= mix( vec3( 1.0 ), vec3( 0.9, 1.15, 0.86 ), fresh * ( 1.0 - 0.4 * paleness ) );
  fuller.r = mix( fuller.r, min( fuller.r, 0.76 * fuller.g ), 0.7 * fresh );
  // The pale grass of the coast would look like felt.
  float dull = fresh * paleness * ( 1.0 - smoothstep( 0.4, 0.65, 1.0 - fuller.b / max( fuller.g, 0.01 ) ) );
  fuller = mix( vec3( dot( fuller, vec3( 0.3, 0.6, 0.1 ) ) ), fuller, 1.0 + 0.8 * dull ) * ( 1.0 - 0.16 * dull );
  return max( vec3( 0.0 ), fuller * mix( 1.08, 0.6 + 0.14 * ( 1.0 - fresh ), paleness ) );
}
`;

/**
 * What little of the sky reaches the ground under the player's tank and beside its tracks. The sun's shadow begins a
 * step away from whatever throws it, and the tank would seem to float.
 */
export const HULL_SHADE = /* glsl */ `
uniform mat4 tankFrame;
float hullShade( vec3 place ) {
  vec3 inHull = abs( ( tankFrame * vec4( place, 1.0 ) ).xyz );
  // Nearly all ground lies beyond its reach.
  if ( inHull.x > 3.6 || inHull.y > 3.0 || inHull.z > 4.9 ) return 1.0;
  float beside = length( max( vec2( inHull.x - 1.5, inHull.z - 3.1 ), 0.0 ) );
  float underHull = ( 1.0 - smoothstep( 0.0, 1.8, beside ) ) * ( 1.0 - smoothstep( 0.8, 3.0, inHull.y ) );
  // Darkest where the tracks lie, and gone as soon as they leave the ground. The soft edge suits every tank's gauge.
  float offTrack = length( max( vec2( abs( inHull.x - 2.15 ) - 0.45, inHull.z - 2.9 ), 0.0 ) );
  float underTrack = ( 1.0 - smoothstep( 0.0, 0.95, offTrack ) ) * ( 1.0 - smoothstep( 0.3, 1.1, inHull.y ) );
  return ( 1.0 - 0.6 * underHull ) * ( 1.0 - 0.72 * underTrack );
}
`;

/** For what lies about on the land in colours of its own: drawn as they are stored, stones would shine like paper. */
export function paintAsLand<M extends MeshLambertMaterial>(material: M): M {
  return editShaders(material, 'painted-as-land', {
    fragment: [
      { after: '#include <common>', put: LAND_PAINT },
      { after: '#include <color_fragment>', put: 'diffuseColor.rgb = landPaint(diffuseColor.rgb);' },
    ],
  });
}
