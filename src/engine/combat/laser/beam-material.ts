import type { Blending, ColorRepresentation, MeshBasicMaterial } from 'three';
import { patchShader } from '../../../models/kit/patch-shader';
import { glowMaterial } from '../../effects/glow-material';

/**
 * For a tube of radius 1 along z. On the screen it never gets thinner than the given half width (rad), so that from
 * afar it stays a line that the eye can follow.
 */
export function beamMaterial(color: ColorRepresentation, blending: Blending, thinnest: number): MeshBasicMaterial {
  const material = glowMaterial(color, blending);
  const soften = material.onBeforeCompile;
  material.onBeforeCompile = (shader, renderer) => {
    soften.call(material, shader, renderer);
    shader.uniforms.thinnest = { value: thinnest };
    shader.vertexShader = patchShader(
      `uniform float thinnest;\n${shader.vertexShader}`,
      {
        before: '#include <project_vertex>',
        put: `float away = -(modelViewMatrix * vec4(0.0, 0.0, transformed.z, 1.0)).z;
transformed.xy *= max(1.0, away * thinnest / length(modelMatrix[0].xyz));`,
      },
      // Whoever looks along the beam still sees a full line.
      {
        replace: 'vGlowEye = -mvPosition.xyz;',
        put: `vec3 axis = normalize((modelViewMatrix * vec4(0.0, 0.0, 1.0, 0.0)).xyz);
vGlowEye = -mvPosition.xyz + axis * dot(mvPosition.xyz, axis);`,
      },
    );
  };
  material.customProgramCacheKey = () => 'korvant-beam';
  return material;
}
