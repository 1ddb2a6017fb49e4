import type { Matrix4, MeshLambertMaterial, Texture, Vector3 } from 'three';
import { ROAD_COLOUR } from '../ground-materials';

/** The grain repeats every 11.76 m, out of step with the 5 m cells. */
const REPEATS_PER_METRE = 0.085;

/** `landPaint`: the colour in which land is drawn, from the one that it is stored in. */
export const LAND_PAINT = /* glsl */ `
/** 0 for snow and bare rock, which take no tints. */
float landHue( vec3 painted ) {
  float strongest = max( painted.r, max( painted.g, painted.b ) );
  return smoothstep( 0.2, 0.45, 1.0 - min( painted.r, min( painted.g, painted.b ) ) / max( strongest, 0.01 ) );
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
  return max( vec3( 0.0 ), fuller * mix( 1.08, 0.6, paleness ) );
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
  float beside = length( max( vec2( inHull.x - 1.5, inHull.z - 3.1 ), 0.0 ) );
  return 1.0 - 0.6 * ( 1.0 - smoothstep( 0.0, 1.8, beside ) ) * ( 1.0 - smoothstep( 0.8, 3.0, inHull.y ) );
}
`;

/**
 * Speckles a ground material: rock strongly, wet ground hardly. Pale land is drawn fuller than its colours say, or
 * sand and snow would outshine the sky. Each vertex brings its `groundRoughness`. Nothing is
 * drawn within the hole: x and z of its middle, and its radius. `tankFrame` takes places into the tank's own frame.
 */
export function applyGroundGrain<M extends MeshLambertMaterial>(
  material: M,
  texture: Texture,
  hole: Vector3,
  tankFrame: Matrix4,
): M {
  material.onBeforeCompile = (shader) => {
    shader.uniforms.groundGrain = { value: texture };
    shader.uniforms.groundHole = { value: hole };
    shader.uniforms.tankFrame = { value: tankFrame };
    shader.vertexShader = shader.vertexShader
      .replace(
        '#include <common>',
        `#include <common>
attribute float groundRoughness;
attribute float roadShare;
varying float vRoadShare;
varying float vGroundRoughness;
varying float vGroundHeight;
varying vec2 vGrainPlace;`,
      )
      .replace(
        '#include <project_vertex>',
        `#include <project_vertex>
vGroundRoughness = groundRoughness;
vRoadShare = roadShare;
vGroundHeight = transformed.y;
vGrainPlace = (modelMatrix * vec4(transformed, 1.0)).xz * ${REPEATS_PER_METRE};`,
      );
    shader.fragmentShader = shader.fragmentShader
      .replace(
        '#include <common>',
        `#include <common>
uniform sampler2D groundGrain;
uniform vec3 groundHole;
varying float vRoadShare;
varying float vGroundRoughness;
varying float vGroundHeight;
varying vec2 vGrainPlace;
${LAND_PAINT}${HULL_SHADE}`,
      )
      .replace(
        '#include <color_fragment>',
        `#include <color_fragment>
if (distance(vGrainPlace, groundHole.xy * ${REPEATS_PER_METRE}) < groundHole.z * ${REPEATS_PER_METRE}) discard;
diffuseColor.rgb = landPaint(diffuseColor.rgb);
float grainLight = texture2D(groundGrain, vGrainPlace).r - 0.5;
if (vRoadShare > 0.0) {
  float ragged = texture2D(groundGrain, vGrainPlace * 0.37).r - 0.5;
  diffuseColor.rgb = mix(diffuseColor.rgb, vec3(${ROAD_COLOUR.join()}), smoothstep(0.4, 0.56, vRoadShare + 0.3 * ragged));
}
diffuseColor.rgb *= 1.0 + vGroundRoughness * grainLight;
// Large soft patches keep far slopes from looking poured, small blades and grit show up close.
float patchLight = texture2D(groundGrain, vGrainPlace * 0.13 + 0.3).r + texture2D(groundGrain, vGrainPlace.yx * 0.071).r - 1.0;
diffuseColor.rgb *= 1.0 + patchLight * mix(vec3(0.08), vec3(0.26, 0.2, 0.1), landHue(diffuseColor.rgb));
float groundNear = 1.0 - smoothstep(14.0, 70.0, length(vViewPosition));
if (groundNear > 0.0) {
  float closeLight = texture2D(groundGrain, vGrainPlace * 3.7).r - 0.5;
  diffuseColor.rgb *= 1.0 + groundNear * (0.14 + vGroundRoughness) * closeLight;
  vec2 place = vGrainPlace / ${REPEATS_PER_METRE};
  diffuseColor.rgb *= hullShade(vec3(place.x, vGroundHeight, place.y));
}`,
      );
  };
  material.customProgramCacheKey = () => 'world-ground-grain-v5';
  return material;
}

/** For what lies about on the land in colours of its own: drawn as they are stored, stones would shine like paper. */
export function paintAsLand<M extends MeshLambertMaterial>(material: M): M {
  material.onBeforeCompile = (shader) => {
    shader.fragmentShader = shader.fragmentShader
      .replace('#include <common>', `#include <common>\n${LAND_PAINT}`)
      .replace(
        '#include <color_fragment>',
        '#include <color_fragment>\ndiffuseColor.rgb = landPaint(diffuseColor.rgb);',
      );
  };
  material.customProgramCacheKey = () => 'painted-as-land';
  return material;
}
