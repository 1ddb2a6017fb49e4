import { BackSide, DoubleSide, MeshLambertMaterial } from 'three';
import { cragTexture, patchShader } from '../../../engine/library';

/** Each layer is drawn a little farther along the ray of sight: the picture stays, and overlaps don't flicker. */
const LAYERING = /* glsl */ `
vRock = position;
vToEdge = deck.x;
gl_Position = projectionMatrix * vec4( mvPosition.xyz * ( 1.0 + 0.0006 * deck.y ), 1.0 );
`;

/** Broken stone at three sizes, laid out in world metres so that it runs on from sheet to sheet. */
const STONE = /* glsl */ `
vec3 facing = inverseTransformDirection( normal, viewMatrix );
bool isLevel = abs( facing.y ) > 0.62;
float isFloor = step( 0.62, facing.y );
vec2 plan = isLevel ? vRock.xz : vec2( abs( facing.x ) > abs( facing.z ) ? vRock.z : vRock.x, 1.9 * vRock.y );
vec4 crag = texture2D( caveCrags, plan / 310.0 ) - 0.5;
vec4 slab = texture2D( caveCrags, plan / 61.0 + 0.03 * crag.xy ) - 0.5;
vec4 grit = texture2D( caveCrags, plan.yx / 13.0 ) - 0.5;
vec2 tilt = mix( 0.9 * crag.xy + 0.7 * slab.xy + 0.3 * grit.xy, 0.2 * slab.xy + 0.14 * grit.xy, isFloor );
vec3 bend = isLevel ? vec3( tilt.x, 0.0, tilt.y ) : vec3( tilt.x, 1.3 * tilt.y, tilt.x );
normal = normalize( normal + mat3( viewMatrix ) * bend );
float tone = 0.9 + mix( 0.42, 0.1, isFloor ) * crag.b + mix( 0.26, 0.16, isFloor ) * slab.b + 0.1 * grit.b;
diffuseColor.rgb *= tone * ( 0.88 + 0.24 * slab.a ) * ( 0.96 + 0.08 * grit.a );

// The edge of a deck is worn pale, behind a dark groove.
float toEdge = vToEdge + 0.5 * grit.b;
float soft = fwidth( vToEdge ) + 0.03;
float kerb = 1.0 - smoothstep( 1.1 - soft, 1.1 + soft, toEdge );
diffuseColor.rgb *= mix( 0.6, 1.0, smoothstep( 1.2, 3.2, toEdge ) );
diffuseColor.rgb = mix( diffuseColor.rgb, tone * vec3( 0.42, 0.4, 0.31 ), kerb );
`;

/** For geometry in world axes without normals, with the attributes of `RockVertices`. */
export function rockMaterial(): MeshLambertMaterial {
  const material = new MeshLambertMaterial({
    flatShading: true,
    vertexColors: true,
    side: DoubleSide,
    // Without normals there is no normal bias, so a deck's face must stay out of its own shadow map.
    shadowSide: BackSide,
  });
  material.onBeforeCompile = (shader) => {
    const varyings = 'varying vec3 vRock;\nvarying float vToEdge;';
    shader.uniforms.caveCrags = { value: cragTexture() };
    shader.vertexShader = patchShader(
      shader.vertexShader,
      { after: '#include <common>', put: `attribute vec2 deck;\n${varyings}` },
      { after: '#include <project_vertex>', put: LAYERING },
    );
    shader.fragmentShader = patchShader(
      shader.fragmentShader,
      { after: '#include <common>', put: `uniform sampler2D caveCrags;\n${varyings}` },
      { replace: '#include <normal_fragment_maps>', put: STONE },
    );
  };
  material.customProgramCacheKey = () => 'cave-rock';
  return material;
}
