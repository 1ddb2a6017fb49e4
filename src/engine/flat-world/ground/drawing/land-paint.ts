import type { Color } from 'three';
import { lerp, smoothBetween } from '../../../../math/scalars';

const { max, min } = Math;

const lightOf = ({ r, g, b }: Color): number => 0.3 * r + 0.6 * g + 0.1 * b;

/** Turns a colour of land from the one that it is stored in into the one in which it is drawn. */
export function paintAsLand(colour: Color): Color {
  const { r, g, b } = colour;
  const light = lightOf(colour);
  const paleness = smoothBetween(0.28, 0.7, light);
  const greyness = 1 - smoothBetween(0.16, 0.34, max(r, g) - b);
  saturate(colour, lerp(1.15, 2.1, paleness * greyness));
  // Whatever is greenest is grass: fresh, and never olive drab.
  const fresh = smoothBetween(0.05, 0.4, (2 * g - r - b) / max(g, 0.01));
  const tint = fresh * (1 - 0.4 * paleness);
  colour.r *= lerp(1, 0.9, tint);
  colour.g *= lerp(1, 1.15, tint);
  colour.b *= lerp(1, 0.86, tint);
  colour.r = lerp(colour.r, min(colour.r, 0.76 * colour.g), 0.7 * fresh);
  // The pale grass of the coast would look like felt.
  const dull = fresh * paleness * (1 - smoothBetween(0.4, 0.65, 1 - colour.b / max(colour.g, 0.01)));
  saturate(colour, 1 + 0.8 * dull);
  const shade = (1 - 0.16 * dull) * lerp(1.08, 0.6 + 0.14 * (1 - fresh), paleness);
  colour.r = max(0, shade * colour.r);
  colour.g = max(0, shade * colour.g);
  colour.b = max(0, shade * colour.b);
  return colour;
}

function saturate(colour: Color, factor: number): void {
  const light = lightOf(colour);
  colour.r = lerp(light, colour.r, factor);
  colour.g = lerp(light, colour.g, factor);
  colour.b = lerp(light, colour.b, factor);
}

/** What the land's colours tell of it. */
export const LAND_TINTS = /* glsl */ `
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
`;

/**
 * What little of the sky reaches the ground under the player's tank and beside its tracks. The sun's shadow begins a
 * step away from whatever throws it, and the tank would seem to float.
 */
export const HULL_SHADE = /* glsl */ `
uniform mat4 tankFrame;
float hullShade( vec3 place ) {
  float shade = 1.0;
  float aside = abs( dot( vec4( tankFrame[ 0 ].x, tankFrame[ 1 ].x, tankFrame[ 2 ].x, tankFrame[ 3 ].x ), vec4( place, 1.0 ) ) );
  // One of its sides already tells of nearly all ground that it lies beyond its reach.
  if ( aside < 3.6 ) {
    vec3 inHull = abs( ( tankFrame * vec4( place, 1.0 ) ).xyz );
    float beside = length( max( vec2( inHull.x - 1.5, inHull.z - 3.1 ), 0.0 ) );
    float underHull = ( 1.0 - smoothstep( 0.0, 1.8, beside ) ) * ( 1.0 - smoothstep( 0.8, 3.0, inHull.y ) );
    // Darkest where the tracks lie, and gone as soon as they leave the ground. The soft edge suits every tank's gauge.
    float offTrack = length( max( vec2( abs( inHull.x - 2.15 ) - 0.45, inHull.z - 2.9 ), 0.0 ) );
    float underTrack = ( 1.0 - smoothstep( 0.0, 0.95, offTrack ) ) * ( 1.0 - smoothstep( 0.3, 1.1, inHull.y ) );
    shade = ( 1.0 - 0.6 * underHull ) * ( 1.0 - 0.72 * underTrack );
  }
  return shade;
}
`;
