import type { MeshLambertMaterial, Texture, Vector3 } from 'three';
import { ROAD_COLOUR } from '../ground-materials';

/** The grain repeats every 11.76 m, out of step with the 5 m cells. */
const REPEATS_PER_METRE = 0.085;

/**
 * Speckles a ground material: rock strongly, wet ground hardly. Pale land is drawn fuller than its colours say, or
 * sand and snow would outshine the sky. Each vertex brings its `groundRoughness`. Nothing is
 * drawn within the hole: x and z of its middle, and its radius.
 */
export function applyGroundGrain<M extends MeshLambertMaterial>(material: M, texture: Texture, hole: Vector3): M {
  material.onBeforeCompile = (shader) => {
    shader.uniforms.groundGrain = { value: texture };
    shader.uniforms.groundHole = { value: hole };
    shader.vertexShader = shader.vertexShader
      .replace(
        '#include <common>',
        `#include <common>
attribute float groundRoughness;
attribute float roadShare;
varying float vRoadShare;
varying float vGroundRoughness;
varying vec2 vGrainPlace;`,
      )
      .replace(
        '#include <project_vertex>',
        `#include <project_vertex>
vGroundRoughness = groundRoughness;
vRoadShare = roadShare;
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
varying vec2 vGrainPlace;`,
      )
      .replace(
        '#include <color_fragment>',
        `#include <color_fragment>
if (distance(vGrainPlace, groundHole.xy * ${REPEATS_PER_METRE}) < groundHole.z * ${REPEATS_PER_METRE}) discard;
float landLight = dot(diffuseColor.rgb, vec3(0.3, 0.6, 0.1));
float paleness = smoothstep(0.28, 0.7, landLight);
float greyness = 1.0 - smoothstep(0.16, 0.34, max(diffuseColor.r, diffuseColor.g) - diffuseColor.b);
vec3 fuller = mix(vec3(landLight), diffuseColor.rgb, mix(1.25, 2.1, paleness * greyness));
diffuseColor.rgb = max(vec3(0.0), fuller * mix(1.0, 0.6, paleness));
float grainLight = texture2D(groundGrain, vGrainPlace).r - 0.5;
if (vRoadShare > 0.0) {
  float ragged = texture2D(groundGrain, vGrainPlace * 0.37).r - 0.5;
  diffuseColor.rgb = mix(diffuseColor.rgb, vec3(${ROAD_COLOUR.join()}), smoothstep(0.4, 0.56, vRoadShare + 0.3 * ragged));
}
diffuseColor.rgb *= 1.0 + vGroundRoughness * grainLight;`,
      );
  };
  material.customProgramCacheKey = () => 'world-ground-grain-v3';
  return material;
}
