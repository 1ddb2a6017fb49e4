import { HEADLAND } from './fields';

/**
 * Clover, rippled and cracked sand, and fields: patterns in the land's very colour, which show under any sun. A part of
 * `GROUND_SURFACE`, whose values it uses.
 */
export const OPEN_LAND = /* glsl */ `
float untouched = ( 1.0 - road ) * ( 1.0 - torn ) * ( 1.0 - stony );
float open = ( 1.0 - snow ) * untouched;
float arid = ( 1.0 - green ) * open;
float afar = smoothstep( 220.0, 700.0, away );

float wave = dot( place.xz, vec2( 0.62, 0.35 ) ) + 7.0 * patchy.b + 0.9 * fine.a;
float waveBlur = fwidth( wave );
if ( arid + snow * untouched > 0.0 ) {
  // Drifts of rippled sand lie over a darker crust that has cracked in the sun.
  float drift = patchy.a + 0.6 * broad.b + 0.16 * fine.b + 0.04 * grain;
  float crust = 1.0 - smoothstep( -0.085, -0.06, drift );
  float crest = smoothstep( 0.0, 0.7, fract( wave ) ) - smoothstep( 0.7, 1.0, fract( wave ) ) - 0.5;
  crest *= ( 1.0 - smoothstep( 0.15, 0.5, waveBlur ) ) * smoothstep( -0.06, 0.08, drift );
  if ( arid > 0.0 ) {
    vec3 crusted = vec3( 0.86, 0.81, 0.8 );
#ifdef GROUND_FINE
    vec4 plate = textureGrad( groundCrags, place.xz / 9.0 + 0.05 * fine.ba, placeX.xz / 9.0, placeY.xz / 9.0 );
    crusted *= ( 0.94 + 0.14 * plate.b ) * ( 1.0 - 0.42 * near * ( 1.0 - smoothstep( 0.04, 0.22, plate.a ) ) * smoothstep( 0.07, 0.14, - drift ) * smoothstep( -0.3, 0.0, fine.a + patchy.b ) );
#endif
    paint *= mix( vec3( 1.0 ), mix( vec3( 1.05, 1.04, 1.0 ) + crest * vec3( 0.2, 0.24, 0.27 ), crusted, crust ), arid * ( 1.0 - 0.7 * afar ) );
  }
  paint *= 1.0 + snow * untouched * ( crest * vec3( 0.1, 0.065, 0.02 ) - crust * vec3( 0.13, 0.07, 0.01 ) );
}

float farmed = 0.0;
if ( open > 0.0 ) {
  float clover = smoothstep( 0.02, 0.05, patchy.b + 0.35 * fine.a + 0.12 * grain - 0.05 );
  paint *= mix( vec3( 1.0 ), mix( vec3( 1.06, 1.03, 0.96 ), vec3( 0.78, 0.9, 0.82 ), clover ), green * open * ( 1.0 - afar ) );

  float furrowed, toBorder;
  vec2 furrows;
  vec4 crop = fieldAt( place.xz, furrowed, toBorder, furrows );
  farmed = crop.a * open;
  if ( farmed > 0.0 ) {
    float furrowBlur = abs( dot( furrows, placeX.xz ) ) + abs( dot( furrows, placeY.xz ) );
    float furrow = sin( 3.6 * furrowed ) * ( 1.0 - smoothstep( 0.25, 0.8, furrowBlur ) );
    float sown = smoothstep( -0.25, 0.25, toBorder - ${HEADLAND} + 1.2 * fine.b );
    crop.rgb *= 1.0 + 0.17 * furrow + 0.3 * patchy.a + 0.3 * grit * near;
    paint = mix( paint, mix( paint * vec3( 0.55, 0.72, 0.6 ), crop.rgb, sown ), farmed );
  }
}
`;
