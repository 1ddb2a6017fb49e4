/*
 * Makes a sprite material and patches its shaders when three.js compiles them: the vertex stage
 * passes on the sprite's turn, and the fragment stage uses it to shade the billows.
 */
import { SpriteMaterial, type Texture } from 'three';
import { patchShader } from '../../models/kit/patch-shader';
import { BILLOW_SHADING, BILLOW_TEXTURE } from './billow-texture';

/**
 * Thin parts of the billows keep 30% of their opacity, dense ones all of it.
 */
const SHADING = `
vec4 billow = texture2D(billows, vMapUv);
outgoingLight = diffuseColor.rgb * mix(vec3(0.58, 0.62, 0.7), vec3(1.4, 1.33, 1.22), billowLight(billow, vTurn));
diffuseColor.a *= 0.3 + 0.7 * smoothstep(0.05, 0.6, billow.a);`;

/** Smoke that the sun lights from its own side, however the image is turned. */
export function smokeMaterial(map: Texture): SpriteMaterial {
  const material = new SpriteMaterial({ map, transparent: true, depthWrite: false, opacity: 0 });
  material.onBeforeCompile = (shader) => {
    shader.uniforms.billows = { value: BILLOW_TEXTURE };
    shader.vertexShader = patchShader(`varying vec2 vTurn;\n${shader.vertexShader}`, {
      after: 'mvPosition.xy += rotatedPosition;',
      put: 'vTurn = vec2(cos(rotation), sin(rotation));',
    });
    shader.fragmentShader = patchShader(`varying vec2 vTurn;${BILLOW_SHADING}\n${shader.fragmentShader}`, {
      replace: 'outgoingLight = diffuseColor.rgb;',
      put: SHADING,
    });
  };
  // One key lets all these materials share a program, which holds only while the patches don't
  // differ between them.
  material.customProgramCacheKey = () => 'korvant-smoke';
  return material;
}
