export const FOLIAGE_FRAGMENT_PARS = /* glsl */ `
varying float vCrownSun;
varying vec3 vLeafShade;
`;

export const FOLIAGE_PARS = /* glsl */ `
attribute vec4 leafStalk;
attribute float leafTone;
uniform float foliageTime;
/** Fewer leaves are larger ones. */
uniform float leafSize;
uniform sampler2D groundForm;
uniform vec4 groundFrame;
uniform vec3 diffuse;
${FOLIAGE_FRAGMENT_PARS}
`;

/** Leaves stir in the wind, lie down where they would be specks, and make way for the camera. */
export const FOLIAGE_VERTEX = /* glsl */ `
#ifdef USE_INSTANCING
mat4 crownMatrix = instanceMatrix;
float crownBlue = vColor.b;
#else
mat4 crownMatrix = modelMatrix;
float crownBlue = diffuse.b;
#endif
vec3 transformed = position;
vec3 crownMiddle = crownMatrix[ 3 ].xyz;
vCrownSun = 1.0;
#ifdef HILL_SHADE
// A crown stands higher than the land, and catches some sun in the shadow of a hill.
vCrownSun = 0.4 + 0.6 * textureLod( groundForm, crownMiddle.xz * groundFrame.xy + groundFrame.zw, 0.0 ).b;
#endif
if ( leafStalk.w < 0.0 ) {
  vec3 toEye = cameraPosition - crownMiddle;
  float eyeAway = max( length( toEye ), 0.01 );
  float crownReach = 0.45 * length( toEye * mat3( crownMatrix ) ) / eyeAway;
  transformed *= smoothstep( 3.5, 7.5, eyeAway - crownReach );
} else {
  float leafAway = distance( cameraPosition, ( crownMatrix * vec4( leafStalk.xyz, 1.0 ) ).xyz );
  float leafShown = smoothstep( 0.0, 1.5, leafAway - 4.0 - 4.0 * leafStalk.w ) * ( 1.0 - 0.55 * smoothstep( 120.0, 420.0, leafAway ) );
  vec3 blade = ( position - leafStalk.xyz ) * leafSize * leafShown;
  float gust = sin( 1.9 * foliageTime + 0.21 * crownMiddle.x + 0.16 * crownMiddle.z );
  float stir = ( 0.1 + 0.06 * gust ) * sin( 3.1 * foliageTime + 40.0 * leafStalk.w );
  transformed = leafStalk.xyz + blade + normal * length( blade ) * stir;
}
// Tips in the open are lighter and yellower than the depth of a crown. Frost lies on the tips alone.
float leafLight = leafTone * ( 1.12 + 0.5 * position.y );
vec3 inSummer = leafLight * mix( vec3( 1.0 ), vec3( 1.3, 1.08, 0.85 ), clamp( leafLight - 0.9, 0.0, 1.0 ) );
vec3 inFrost = mix( vec3( 0.1, 0.2, 0.19 ), vec3( 1.25, 1.15, 1.45 ), smoothstep( 0.8, 1.3, leafLight + 0.15 * normal.y ) );
vLeafShade = mix( inSummer, inFrost, smoothstep( 0.25, 0.4, crownBlue ) );
`;

/** A leaf is lit as the crown is there, from both sides alike. */
export const FOLIAGE_NORMAL = 'normal = normalize( vNormal );';

/** Light that has come through other leaves: without it a wood is black inside. */
export const FOLIAGE_GLOW = /* glsl */ `
reflectedLight.directDiffuse *= vCrownSun;
reflectedLight.indirectDiffuse += min( diffuseColor.rgb, 0.3 ) * vec3( 0.26, 0.2, 0.1 ) + 0.008;
`;
