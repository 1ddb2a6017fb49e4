import { BackSide, DoubleSide, MeshLambertMaterial, Vector3 } from 'three';
import { cragTexture, mottleTexture } from '../../../engine/library';
import { editShaders } from '../../../models/kit/patch-shader';
import type { UnderworldLayout } from '../layout/underworld-layout';

export type GlowSources = Pick<UnderworldLayout, 'shaft' | 'channel'>;

/** The shaft's light seems to come from this share of the roof's height. */
const SHAFT_GLOW_HEIGHT = 0.72;

/** Each layer is drawn a little farther along the ray of sight: the picture stays, and overlaps don't flicker. */
const LAYERING = /* glsl */ `
vRock = position;
vToEdge = sheet.x;
vRun = sheet.z;
gl_Position = projectionMatrix * vec4( mvPosition.xyz * ( 1.0 + 0.0006 * sheet.y ), 1.0 );
`;

/** Broken stone at three sizes, laid out in world metres so that it runs on from sheet to sheet. */
const STONE = /* glsl */ `
vec3 facing = inverseTransformDirection( normal, viewMatrix );
bool isLevel = abs( facing.y ) > 0.62;
float isFloor = step( 0.62, facing.y );
float along = abs( vRun ) > 0.5 ? 0.75 * ( vRock.x + sign( vRun ) * vRock.z ) : abs( facing.x ) > abs( facing.z ) ? vRock.z : vRock.x;
vec2 plan = isLevel ? vRock.xz : vec2( along, 1.7 * vRock.y );
vec4 grit = texture2D( caveMottle, plan / 15.0 ) - 0.5;
vec4 drift = texture2D( caveMottle, plan / 130.0 ) - 0.5;
vec4 crag = texture2D( caveCrags, plan / 430.0 + 0.05 * drift.ba ) - 0.5;
vec4 slab = texture2D( caveCrags, plan / 47.0 + 0.018 * grit.ba ) - 0.5;
float dust = isFloor * smoothstep( -0.06, 0.14, drift.b + 0.35 * grit.a );
float crack = ( 1.0 - smoothstep( -0.5, -0.39, slab.a ) ) * ( 1.0 - 0.85 * dust );
vec2 tilt = mix( 1.1 * crag.xy + 0.75 * slab.xy, 0.26 * slab.xy * ( 1.0 - dust ), isFloor ) + 0.4 * grit.xy;
facing = normalize( facing + ( isLevel ? vec3( tilt.x, 0.0, tilt.y ) : vec3( tilt.x, 1.3 * tilt.y, tilt.x ) ) );
normal = mat3( viewMatrix ) * facing;
float tone = mix( 0.92 + 0.5 * ( 1.0 - isFloor ) * crag.b + 0.34 * slab.b, 1.16, dust ) * ( 1.0 + 0.4 * grit.b );
diffuseColor.rgb *= tone * ( 1.0 - 0.55 * crack );

// The edge of a deck is worn pale, behind a dark groove.
float toEdge = vToEdge + 0.7 * grit.a;
float soft = fwidth( vToEdge ) + 0.04;
float kerb = 1.0 - smoothstep( 1.1 - soft, 1.1 + soft, toEdge );
diffuseColor.rgb *= mix( 0.55, 1.0, smoothstep( 1.2, 3.2, toEdge ) );
diffuseColor.rgb = mix( diffuseColor.rgb, tone * ( 1.0 - 0.7 * crack ) * vec3( 0.5, 0.44, 0.3 ), kerb );

// No lamp reaches the roof, the far walls or the spiral's underside: they take the glow of the shaft and of the lava.
vec3 toShaft = shaftGlow - vRock;
vec3 toLava = vec3( 0.7 * vRock.x, 0.0, lavaLine ) - vRock;
vec3 daylight = vec3( 0.55, 1.15, 1.7 ) * ( 0.2 + max( 0.0, dot( facing, normalize( toShaft ) ) ) ) * ( 0.3 + 1.7 * exp( - length( toShaft ) / 130.0 ) );
vec3 embers = vec3( 5.0, 1.0, 0.3 ) * pow( max( 0.0, dot( facing, normalize( toLava ) ) ), 2.0 ) * exp( - length( toLava ) / 110.0 );
totalEmissiveRadiance += diffuseColor.rgb * ( ( 1.0 - 0.5 * isFloor ) * daylight + embers );
`;

/** For geometry in world axes without normals, with the attributes of `RockVertices`. */
export function rockMaterial({ shaft, channel }: GlowSources): MeshLambertMaterial {
  const material = new MeshLambertMaterial({
    flatShading: true,
    vertexColors: true,
    side: DoubleSide,
    // Without normals there is no normal bias, so a deck's face must stay out of its own shadow map.
    shadowSide: BackSide,
  });
  const varyings = 'varying vec3 vRock;\nvarying float vToEdge, vRun;';
  return editShaders(material, 'cave-rock', {
    uniforms: () => ({
      caveCrags: { value: cragTexture() },
      caveMottle: { value: mottleTexture() },
      shaftGlow: { value: new Vector3(shaft.x, SHAFT_GLOW_HEIGHT * shaft.roofY, shaft.z) },
      lavaLine: { value: channel },
    }),
    vertex: [
      { after: '#include <common>', put: `attribute vec3 sheet;\n${varyings}` },
      { after: '#include <project_vertex>', put: LAYERING },
    ],
    fragment: [
      {
        after: '#include <common>',
        put: `uniform sampler2D caveCrags, caveMottle;\nuniform vec3 shaftGlow;\nuniform float lavaLine;\n${varyings}`,
      },
      { replace: '#include <normal_fragment_maps>', put: STONE },
    ],
  });
}
