import type { Blending, ColorRepresentation, MeshBasicMaterial } from 'three';
import { glowMaterial } from '../blasts/glow-material';

/** Half the beam's width on the screen is never less than this, rad: about two pixels. */
const THINNEST = '0.0022';

/** For a tube of radius 1 along z: from afar it stays a line that the eye can follow. */
export function beamMaterial(color: ColorRepresentation, blending: Blending): MeshBasicMaterial {
  const material = glowMaterial(color, blending);
  const soften = material.onBeforeCompile;
  material.onBeforeCompile = (shader, renderer) => {
    soften.call(material, shader, renderer);
    shader.vertexShader = shader.vertexShader.replace(
      '#include <project_vertex>',
      `float away = -(modelViewMatrix * vec4(0.0, 0.0, transformed.z, 1.0)).z;
transformed.xy *= max(1.0, away * ${THINNEST} / length(modelMatrix[0].xyz));
#include <project_vertex>`,
    );
  };
  material.customProgramCacheKey = () => 'korvant-beam';
  return material;
}
