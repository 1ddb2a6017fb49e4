import { AdditiveBlending, type Blending, type ColorRepresentation, MeshBasicMaterial } from 'three';
import { patchShader } from '../../models/kit/patch-shader';

const VERTEX = `
vGlowNormal = normalMatrix * normal;
vGlowEye = -mvPosition.xyz;`;

const FRAGMENT = `
float facing = abs(dot(normalize(vGlowNormal), normalize(vGlowEye)));
diffuseColor.a *= facing * facing * (0.55 + 0.45 * facing);`;

/** Light that thins out towards the rim: a plain ball drawn with it looks like a glow, not like a disc. */
export function glowMaterial(color: ColorRepresentation, blending: Blending = AdditiveBlending): MeshBasicMaterial {
  const material = new MeshBasicMaterial({
    color,
    transparent: true,
    opacity: 0,
    blending,
    depthWrite: false,
  });
  material.onBeforeCompile = (shader) => {
    const varyings = 'varying vec3 vGlowNormal;\nvarying vec3 vGlowEye;\n';
    shader.vertexShader = varyings + patchShader(shader.vertexShader, { after: '#include <fog_vertex>', put: VERTEX });
    shader.fragmentShader =
      varyings + patchShader(shader.fragmentShader, { after: '#include <alphatest_fragment>', put: FRAGMENT });
  };
  material.customProgramCacheKey = () => 'korvant-glow';
  return material;
}
