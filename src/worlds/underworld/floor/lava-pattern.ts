/**
 * GLSL for all that is drawn as lava. `lavaColour` gives a colour of the display, past tone mapping: `place` in m on
 * the map, `time` the world's clock, `crust` 0 in the open melt and 1 at the rim. It needs the samplers `caveCrags`
 * and `caveMottle`.
 */
export const LAVA_PATTERN = /* glsl */ `
vec3 lavaColour( vec2 place, float time, float crust ) {
  float wave = sin( 0.35 * place.x + 2.0 * sin( 0.19 * place.y + 0.5 * time ) ) * sin( 0.31 * place.y - 0.25 * time );
  float veins = pow( max( 0.0, 1.0 - abs( wave ) ), 7.0 );
  vec3 melt = mix( vec3( 0.35, 0.035, 0.008 ), vec3( 1.0, 0.49, 0.055 ), veins );

  // Floes of slag drift on it. The gaps between them are hottest, and close towards the rim.
  vec2 adrift = place + vec2( 0.35 * time, 0.0 );
  vec4 swirl = texture2D( caveMottle, adrift / 47.0 );
  vec4 floe = texture2D( caveCrags, adrift / 29.0 + 0.07 * swirl.ba );
  float heat = ( 0.25 + 0.9 * smoothstep( 0.3, 0.75, swirl.b ) + 0.9 * veins ) * ( 1.0 - 0.85 * crust );
  float gap = 1.0 - smoothstep( 0.0, 0.1 + 0.55 * heat, floe.a );
  vec3 slag = mix( melt * ( 0.75 + 0.6 * floe.b ), vec3( 0.075, 0.045, 0.04 ), crust );
  vec3 glow = mix( vec3( 0.85, 0.17, 0.02 ), vec3( 1.0, 0.56, 0.09 ), smoothstep( 0.15, 0.8, gap * heat ) );
  return mix( slag, glow, gap ) + vec3( 0.0, 0.28, 0.3 ) * smoothstep( 0.75, 1.5, gap * heat );
}`;
