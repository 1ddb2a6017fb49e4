/*
 * Shader text that stands tufts and flowers on the land, bends them in the wind and colours them
 * from foot to tip. Places arrive in the map's coordinates, where shade, distance and the tank's
 * hull are worked out, and only the finished corner is turned into the world's. The normal part
 * has to come before the vertex part in the same function, as it declares the foot and axes used
 * there; worldPlace and mapAxes must be declared before both.
 */
import { HULL_SHADE, LAND_TINTS } from './land-paint';

/** Places one tuft, lets it sway, and lays it flat under the player's tank. */
export const MEADOW_PARS = /* glsl */ `
/** Where it stands (x, y, z) and how tall it is; 0 is no tuft at all. */
attribute vec4 tuft;
/** The ground's colour there; alpha is the kind of its flower. */
attribute vec4 tuftPaint;
/** The ground's normal (x, z), and the cosine and sine of its turn. */
attribute vec4 tuftTurn;
uniform vec4 meadowEye;
uniform float meadowTime;
varying vec4 vTuftPaint;
varying float vTuftShade;
varying float vTuftLevel;
${HULL_SHADE}
`;

/**
 * Only x and z are stored, and the height follows from the unit length: 0.6 and 0 give 0.8. The
 * max keeps rounding from putting a negative number under the root.
 */
export const MEADOW_NORMAL = /* glsl */ `
vec3 tuftFoot = worldPlace( tuft.xyz );
mat3 tuftAxes = mapAxes( tuftFoot );
vec3 objectNormal = tuftAxes * vec3( tuftTurn.x, sqrt( max( 0.0, 1.0 - dot( tuftTurn.xy, tuftTurn.xy ) ) ), tuftTurn.y );
`;

/**
 * Full size lasts up to 0.6 of the reach in meadowEye.w; with a reach of 100, a tuft at 80 has
 * half its size. Under the hull tuftStands is 0, which leaves 12% of the height and stops the
 * sway. The gust grows with the square of the level, so the foot stays put.
 */
export const MEADOW_VERTEX = /* glsl */ `
vTuftPaint = tuftPaint;
vTuftShade = hullShade( tuft.xyz );
// It sinks into the ground towards the edge, so that nothing ever pops up.
float tuftSize = tuft.w * ( 1.0 - smoothstep( 0.6, 1.0, distance( meadowEye.xyz, tuft.xyz ) / meadowEye.w ) );
vec3 tuftInHull = abs( ( tankFrame * vec4( tuft.xyz, 1.0 ) ).xyz );
float tuftStands = max( smoothstep( 1.7, 2.1, tuftInHull.x ), max( smoothstep( 3.2, 3.8, tuftInHull.z ), step( 2.5, tuftInHull.y ) ) );
// A flower is a tuft upside down: a stem below, and a cup on top.
float tuftLevel = tuftPaint.a > 0.0 ? 1.25 * ( 1.0 - position.y ) : position.y;
vTuftLevel = tuftLevel * ( 0.2 + 0.8 * tuftStands );
vec2 tuftBlade = mat2( tuftTurn.z, tuftTurn.w, - tuftTurn.w, tuftTurn.z ) * position.xz * tuftSize;
if ( tuftPaint.a > 0.0 ) tuftBlade *= 0.55 * step( 0.5, tuftLevel );
vec3 transformed = vec3( tuftBlade.x, tuftLevel * tuftSize * ( 0.12 + 0.88 * tuftStands ), tuftBlade.y );
float tuftGust = sin( 1.9 * meadowTime + 0.21 * tuft.x + 0.16 * tuft.z ) + 0.4 * sin( 4.3 * meadowTime + 1.7 * tuft.x );
transformed.xz += vec2( 0.11, 0.06 ) * tuftGust * tuftLevel * tuftLevel * tuftSize * tuftStands;
transformed = tuftFoot + tuftAxes * transformed;
`;

/**
 * These varyings must match the ones declared for the vertex shader, and the tints supply landHue
 * to the paint below.
 */
export const MEADOW_FRAGMENT_PARS = /* glsl */ `
varying vec4 vTuftPaint;
varying float vTuftShade;
varying float vTuftLevel;
${LAND_TINTS}
`;

/** At its foot a blade has the ground's colour, or the meadow would lie on the land like a carpet. */
export const MEADOW_PAINT = /* glsl */ `
// What looks out of snow and stones is last year's straw.
vec3 tuftFoot = mix( vec3( 0.42, 0.39, 0.33 ), vTuftPaint.rgb, landHue( vTuftPaint.rgb ) * step( vTuftPaint.b, vTuftPaint.g ) );
vec3 tuftTip = vec3( 1.55, 1.45, 1.05 );
diffuseColor.rgb = tuftFoot * mix( vec3( 0.82, 0.84, 0.82 ), tuftTip, vTuftLevel );
if ( vTuftPaint.a > 0.0 ) {
  vec3 tuftPetal = vTuftPaint.a > 0.6 ? vec3( 0.95, 0.88, 0.7 ) : vec3( 0.95, 0.62, 0.12 );
  diffuseColor.rgb = mix( diffuseColor.rgb, tuftPetal, step( 0.98, vTuftLevel ) );
}
diffuseColor.rgb *= vTuftShade;
`;

/** Lit like the ground that it grows on, from both sides alike. */
export const MEADOW_LIGHT = /* glsl */ `
normal = normalize( vNormal );
`;
